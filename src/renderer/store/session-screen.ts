import type { CardData } from '../../shared/session/card'
import type { TabKey } from '../../shared/session/tabs'
import type { AppState } from './app-state'
import { shownCard } from './shown-card'

/** What the screen of a session remembers while it moves from one session to the next. */
export interface SessionScreen {
  /** Whose screen it is; null while the list is drawn. */
  sessionId: string | null
  tab: TabKey
  /** A text to be found in the conversation; each wish has a larger `seq`. */
  reveal: { text: string; seq: number } | null
  /** What is written is held instead of sent. */
  holding: boolean
  /** Nobody but the user changes that from here on. */
  holdingChosen: boolean
  /** The session has never been started. */
  fresh: boolean
  /** The question whether to run what is held is open. */
  askRun: boolean
}

export const noScreen: SessionScreen = {
  sessionId: null,
  tab: 'chat',
  reveal: null,
  holding: false,
  holdingChosen: false,
  fresh: false,
  askRun: false,
}

export const noSessionScreen: { screen: SessionScreen } = { screen: noScreen }

export const sessionScreenChanges = {
  tab(state: AppState, { tab }: { tab: TabKey }): AppState {
    // The conversation is drawn anew afterwards, and would take an old wish for a new one.
    const reveal = tab === 'chat' ? state.screen.reveal : null
    return withScreen(state, { tab, reveal })
  },

  /** Shows the conversation, and where the text stands in it if there is one. */
  revealInChat(state: AppState, { text }: { text: string }): AppState {
    const { reveal } = state.screen
    const wish = text === '' ? reveal : { text, seq: (reveal?.seq ?? 0) + 1 }
    return withScreen(state, { tab: 'chat', reveal: wish })
  },

  /** An answer that comes late must not turn the switch of another session. */
  holding(state: AppState, { id, on }: { id: string; on: boolean }): AppState {
    if (state.screen.sessionId !== id) return state
    return withScreen(state, { holding: on, holdingChosen: true })
  },

  askRun(state: AppState, { open }: { open: boolean }): AppState {
    return withScreen(state, { askRun: open })
  },
}

function withScreen(state: AppState, change: Partial<SessionScreen>): AppState {
  return { ...state, screen: { ...state.screen, ...change } }
}

/**
 * Fits the screen to the session that is drawn now. It belongs to every change of the state, so that
 * nothing is ever drawn for a session with what was chosen for another: the terminal, drawn for one
 * frame, would open a shell and leave it behind.
 */
export function settleScreen(state: AppState): AppState {
  const card = shownCard(state)
  const screen = card ? fitTo(state.screen, card) : noScreen
  return screen === state.screen ? state : { ...state, screen }
}

function fitTo(screen: SessionScreen, card: CardData): SessionScreen {
  const fresh = card.state === 'pending'
  const holds = card.pendingCount > 0
  if (screen.sessionId !== card.sessionId) {
    return {
      // Whoever reads changes goes on reading changes.
      tab: fresh || screen.tab === 'terminal' ? 'chat' : screen.tab,
      sessionId: card.sessionId,
      reveal: null,
      holding: fresh || holds,
      holdingChosen: false,
      fresh,
      askRun: false,
    }
  }
  // Run by a handoff or from the list, and not by the switch: left on, it would go on holding what the
  // user writes. The notes leave the card only when the session takes them, which is after its start.
  if (screen.fresh && !fresh) return { ...screen, fresh, holding: holds, holdingChosen: false }
  if (screen.holding && !screen.holdingChosen && !fresh && !holds) {
    return { ...screen, holding: false }
  }
  if (fresh && (!screen.fresh || screen.tab !== 'chat')) return { ...screen, fresh, tab: 'chat' }
  return screen
}
