import type { CardData } from '../../shared/session/card'
import { isUntold, isWaiting } from '../../shared/session/card-rules'
import { hasComposer } from '../../shared/session/screen-rules'
import type { TabKey } from '../../shared/session/tabs'
import type { AppState } from './app-state'
import { shownCard } from './shown-card'

/** What blocks the screen until it is answered; only ever one. */
export type SessionDialog = 'runPending' | 'reaccount' | 'handoff'

/** Where the panel for model and effort hangs: at the model in the session's head, or over the composer. */
export type PanelAnchor = 'pill' | 'composer'

/** What the screen of a session remembers while it moves from one session to the next. */
interface SessionScreen {
  /** Whose screen it is; null while the list is drawn. */
  sessionId: string | null
  tab: TabKey
  /** The one that the user last chose: the next session opens on it, unless it has something to say. */
  carried: TabKey
  /** A text to be found in the conversation; each wish has a larger `seq`. */
  reveal: { text: string; seq: number } | null
  dialog: SessionDialog | null
  panel: PanelAnchor | null
  /** The branch's drawer covers all that lies under the session's head. */
  subExpanded: boolean
}

const noScreen: SessionScreen = {
  sessionId: null,
  tab: 'chat',
  carried: 'chat',
  reveal: null,
  dialog: null,
  panel: null,
  subExpanded: false,
}

export const noSessionScreen: { screen: SessionScreen } = { screen: noScreen }

export const sessionScreenChanges = {
  tab(state: AppState, { tab }: { tab: TabKey }): AppState {
    // The conversation is drawn anew afterwards, and would take an old wish for a new one.
    const reveal = tab === 'chat' ? state.screen.reveal : null
    return withScreen(state, { tab, carried: tab, reveal })
  },

  /** Shows the conversation, and where the text stands in it if there is one. */
  revealInChat(state: AppState, { text }: { text: string }): AppState {
    const { reveal } = state.screen
    const wish = text === '' ? reveal : { text, seq: (reveal?.seq ?? 0) + 1 }
    return withScreen(state, { tab: 'chat', reveal: wish })
  },

  dialog(state: AppState, { dialog }: { dialog: SessionDialog | null }): AppState {
    return withScreen(state, { dialog })
  },

  panel(state: AppState, { anchor }: { anchor: PanelAnchor | null }): AppState {
    return withScreen(state, { panel: anchor })
  },

  subExpanded(state: AppState, { on }: { on: boolean }): AppState {
    return withScreen(state, { subExpanded: on })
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
  const screen = card ? withoutStrays(fitTo(state.screen, card), state, card) : noScreen
  return screen === state.screen ? state : { ...state, screen }
}

/** Whatever has lost its place ends with it: it would come back with the place, unasked. */
function withoutStrays(screen: SessionScreen, state: AppState, card: CardData): SessionScreen {
  const hangs = screen.panel === 'composer' ? hasComposer(card) : !!card.model
  const panel = hangs ? screen.panel : null
  const subExpanded = screen.subExpanded && state.sessions[card.sessionId]?.subOpen === true
  const same = panel === screen.panel && subExpanded === screen.subExpanded
  return same ? screen : { ...screen, panel, subExpanded }
}

function fitTo(screen: SessionScreen, card: CardData): SessionScreen {
  const fresh = card.state === 'pending'
  if (screen.sessionId !== card.sessionId) {
    const isBegun = !fresh && !isUntold(card)
    return {
      // Whoever reads changes goes on reading changes, but what calls the user stands in the conversation.
      tab: !isBegun || isWaiting(card) || screen.carried === 'terminal' ? 'chat' : screen.carried,
      carried: screen.carried,
      sessionId: card.sessionId,
      reveal: null,
      dialog: null,
      // It is about whichever session is on the screen.
      panel: screen.panel,
      subExpanded: false,
    }
  }
  return fresh && screen.tab !== 'chat' ? { ...screen, tab: 'chat' } : screen
}
