/** A walk that went on longer ago begins anew. */
export const ROW_WALK_MS = 2000

/** A walk through the rows of a list by ↑ and ↓. */
export interface RowWalk {
  /** As the rows stood when it began: one that changes its section meanwhile is not met twice. */
  order: string[]
  at: string
  /** The time of its last press. */
  last: number
}

/** Where the rows stand at a press. */
export interface Rows {
  ids: string[]
  focused: string | null
  /** The row last chosen, if it counts here. */
  picked: string | null
  /** The one on the screen. */
  current: string | null
}

/** The walk after one more press; null when there is nowhere to go. */
export function stepRows(
  walk: RowWalk | null,
  rows: Rows,
  by: 1 | -1,
  now: number,
): RowWalk | null {
  const { ids, focused, picked, current } = rows
  const goesOn =
    walk !== null &&
    (focused === walk.at || current === walk.at) &&
    now - walk.last < ROW_WALK_MS &&
    ids.every(id => walk.order.includes(id))
  const order = goesOn ? walk.order.filter(id => ids.includes(id)) : ids
  const from = goesOn
    ? walk.at
    : (focused ?? (picked !== null && ids.includes(picked) ? picked : current))
  const place = from === null ? -1 : order.indexOf(from)
  const at =
    place < 0
      ? order.at(by > 0 ? 0 : -1)
      : order[Math.min(Math.max(place + by, 0), order.length - 1)]
  return at === undefined ? null : { order, at, last: now }
}
