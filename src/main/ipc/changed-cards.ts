import type { Args, Push } from '../../shared/api-spec'
import { isEqual } from '../../shared/is-equal'
import type { CardData } from '../../shared/session/card'

/**
 * Most pushes are about one session: the others' cards stand in the list as their ids. Whoever opens
 * the window anew asks for all of them first.
 */
export function pushChangedCards(push: Push): Push {
  /** Copies, as the cards are live objects. */
  let sent = new Map<string, CardData>()
  return (channel, ...args) => {
    if (channel !== 'onCards') return push(channel, ...args)
    const now = new Map<string, CardData>()
    const [cards] = args as Args<'onCards'>
    const changed = cards.map(card => {
      if (typeof card === 'string') return card
      const { sessionId } = card
      const before = sent.get(sessionId)
      const same = before !== undefined && isEqual(before, card)
      now.set(sessionId, same ? before : structuredClone(card))
      return same ? sessionId : card
    })
    sent = now
    push('onCards', changed)
  }
}
