import type { Args, Push } from '../../shared/api-spec'

/**
 * Most pushes are about one session: the others' cards stand in the list as their ids. Whoever opens
 * the window anew asks for all of them first.
 */
export function pushChangedCards(push: Push): Push {
  let sent = new Map<string, string>()
  return (channel, ...args) => {
    if (channel !== 'onCards') return push(channel, ...args)
    const now = new Map<string, string>()
    const [cards] = args as Args<'onCards'>
    push(
      'onCards',
      cards.map(card => {
        if (typeof card === 'string') return card
        // The cards are live objects, so only their text tells what was sent.
        const text = JSON.stringify(card)
        now.set(card.sessionId, text)
        return sent.get(card.sessionId) === text ? card.sessionId : card
      }),
    )
    sent = now
  }
}
