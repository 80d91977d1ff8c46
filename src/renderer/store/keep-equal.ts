import { isEqual } from '../../shared/is-equal'

/**
 * The new list with the old object of every item whose content is the same, so that nothing is drawn
 * again for it; the old list itself when there is nothing new at all.
 */
export function keepEqual<T>(old: T[] | null, now: T[], keyOf: (item: T) => string): T[] {
  if (!old) return now
  const known = new Map(old.map(item => [keyOf(item), item]))
  const items = now.map(item => {
    const before = known.get(keyOf(item))
    return before && isEqual(before, item) ? before : item
  })
  return items.length === old.length && items.every((item, i) => item === old[i]) ? old : items
}
