import type { CardData } from '../../shared/session/card'

/**
 * The pushed list with the old object of every card whose content is the same, so that nothing is
 * drawn again for it; the old list itself when there is nothing new at all.
 */
export function keepEqual(old: CardData[] | null, pushed: CardData[]): CardData[] {
  if (!old) return pushed
  const known = new Map(old.map(card => [card.sessionId, card]))
  const cards = pushed.map(card => {
    const before = known.get(card.sessionId)
    return before && isEqual(before, card) ? before : card
  })
  return cards.length === old.length && cards.every((card, i) => card === old[i]) ? old : cards
}

/** For plain data, as it comes over the bridge. */
export function isEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  if (Array.isArray(a) !== Array.isArray(b)) return false
  const keys = Object.keys(a)
  return (
    keys.length === Object.keys(b).length &&
    keys.every(
      key =>
        Object.hasOwn(b, key) &&
        isEqual((a as Record<string, unknown>)[key], (b as Record<string, unknown>)[key]),
    )
  )
}
