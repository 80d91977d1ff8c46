import type { CardData } from '../../shared/session/card'
import type { Store } from '../store/store'

/** Keeps the list of cards as the main process tells it. Gives back what ends the subscription. */
export function followCards({ dispatch, getState }: Store): () => void {
  let taken = 0

  const readAll = (): void => {
    const before = taken
    window.quorl.listSessions().then(
      // What was pushed meanwhile is newer.
      cards => taken === before && dispatch({ type: 'cards', cards }),
      () => {},
    )
  }
  const end = window.quorl.onCards(pushed => {
    const cards = wholeList(pushed, getState().cards ?? [])
    if (!cards) return readAll()
    taken += 1
    dispatch({ type: 'cards', cards })
  })
  readAll()
  return end
}

/** Null when a card that didn't change isn't known here: the window may have been loaded since. */
function wholeList(pushed: (CardData | string)[], known: CardData[]): CardData[] | null {
  const byId = new Map(known.map(card => [card.sessionId, card]))
  const cards = pushed.flatMap(card => (typeof card === 'string' ? (byId.get(card) ?? []) : card))
  return cards.length === pushed.length ? cards : null
}
