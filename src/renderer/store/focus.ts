import type { CardData } from '../../shared/session/card'
import type { AppState } from './app-state'
import { markSubSeen } from './sub-session'

/** Which session is on the screen. */
export const focusChanges = {
  focus(state: AppState, { id }: { id: string | null }): AppState {
    if (id === null) return state.focusedId === null ? state : { ...state, focusedId: null }
    // A dialog left open behind a session would stand there again on the way back.
    const next = { ...state, focusedId: id, picking: false }
    return next.sessions[id]?.subOpen ? markSubSeen(next, id) : next
  },

  /** The focused session was opened on purpose. */
  opened(state: AppState, { id }: { id: string }): AppState {
    return state.openedId === id ? state : { ...state, openedId: id }
  },
}

export function cardOf(state: AppState, id: string | null): CardData | null {
  return (id !== null && state.cards?.find(card => card.sessionId === id)) || null
}

/**
 * The card whose session is drawn, or null while the list is. One answer for the screen, the keys
 * and the marking of replies as seen: a session that is being removed keeps the focus, but the list
 * is drawn.
 */
export function shownCard(state: AppState): CardData | null {
  const card = cardOf(state, state.focusedId)
  return card && !card.removing ? card : null
}
