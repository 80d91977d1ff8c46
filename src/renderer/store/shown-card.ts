import type { CardData } from '../../shared/session/card'
import type { AppState } from './app-state'

export function cardOf(state: AppState, id: string | null): CardData | null {
  return (id !== null && state.cards?.find(card => card.sessionId === id)) || null
}

/**
 * The card whose session is drawn, or null while the list is. One answer for the screen, the keys
 * and the marking of replies as seen.
 */
export function shownCard(state: AppState): CardData | null {
  return cardOf(state, state.focusedId)
}

/** The session on the screen is only looked at in passing. */
export function isPeeking({ focusedId, openedId }: AppState): boolean {
  return focusedId !== null && focusedId !== openedId
}
