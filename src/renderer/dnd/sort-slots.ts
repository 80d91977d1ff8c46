/** Where a row lay when the drag began, in the window's coordinates. */
export interface Slot {
  top: number
  height: number
}

const centre = (slot: Slot) => slot.top + slot.height / 2
const bottom = (slot: Slot) => slot.top + slot.height

/** Where a row moved by `dy` belongs: behind every row whose centre its own has passed. */
export function sortIndex(slots: Slot[], from: number, dy: number): number {
  const at = centre(slots[from]!) + dy
  return slots.filter((slot, index) => index !== from && centre(slot) < at).length
}

/** How far the others move to make room: the row's height and the gap beside it. */
export function pitch(slots: Slot[], from: number): number {
  const own = slots[from]!
  const next = slots[from + 1]
  const previous = slots[from - 1]
  if (next) return next.top - own.top
  return previous ? bottom(own) - bottom(previous) : own.height
}

export function sortShift(slots: Slot[], from: number, to: number, index: number): number {
  if (from < index && index <= to) return -pitch(slots, from)
  if (to <= index && index < from) return pitch(slots, from)
  return 0
}

/** From its old place to its new one. */
export function settleOffset(slots: Slot[], from: number, to: number): number {
  return to > from ? bottom(slots[to]!) - bottom(slots[from]!) : slots[to]!.top - slots[from]!.top
}
