/** The height of a row that nobody has measured. Fixed: an average would move what is drawn. */
const ROW_ESTIMATE = 96
/** As many heights of the view are drawn above and below it. */
const OVERSCAN = 1
/** Until the scroll box has a height. */
const VIEW_FALLBACK = 900

export interface View {
  top: number
  height: number
}

/** Places of rows, without the last. */
interface Range {
  start: number
  end: number
}

/** Rows that are drawn, or the empty space of those that aren't. */
export interface Part {
  kind: 'rows' | 'gap'
  from: number
  to: number
}

/** Where each row begins, and behind them where the last one ends. */
export function offsetsOf(heights: ArrayLike<number>): Float64Array {
  return addUp(heights, new Float64Array(heights.length + 1), 0)
}

/** Up to `from` the offsets are known. */
function addUp(heights: ArrayLike<number>, offsets: Float64Array, from: number): Float64Array {
  for (let at = from; at < offsets.length - 1; at++) offsets[at + 1] = offsets[at]! + heights[at]!
  return offsets
}

interface Wanted extends View {
  overscan: number
  /** The view stands at the end, whatever its top says: new rows have just arrived. */
  follow: boolean
}

export function rangeOf(offsets: ArrayLike<number>, view: Wanted): Range {
  const count = offsets.length - 1
  if (count <= 0) return { start: 0, end: 0 }
  const top = view.follow ? Math.max(0, offsets[count]! - view.height) : view.top
  const start = rowAt(offsets, top - view.overscan)
  const bottom = top + view.height + view.overscan
  const end = firstIndex(count, at => offsets[at]! >= bottom)
  return { start, end: Math.min(count, Math.max(start + 1, end)) }
}

/** The rows to draw around a view. */
export function rangeAround(offsets: ArrayLike<number>, view: View, follow: boolean): Range {
  const height = view.height || VIEW_FALLBACK
  return rangeOf(offsets, { top: view.top, height, overscan: height * OVERSCAN, follow })
}

/** The first row that reaches below a line; the number of rows when none does. */
export function rowAt(offsets: ArrayLike<number>, line: number): number {
  return firstIndex(offsets.length - 1, at => offsets[at + 1]! > line)
}

/** A line of the conversation, which stays where it is whatever height the rows get. */
export interface Place {
  row: number
  /** Of the row's height. */
  part: number
}

export function placeOf(offsets: ArrayLike<number>, line: number): Place {
  const row = Math.min(rowAt(offsets, line), offsets.length - 2)
  return { row, part: (line - offsets[row]!) / (offsets[row + 1]! - offsets[row]!) }
}

export function lineOf(offsets: ArrayLike<number>, { row, part }: Place): number {
  return offsets[row]! + part * (offsets[row + 1]! - offsets[row]!)
}

/** By halving: `test` stays true from the first index on. Answers `count` when it never is. */
export function firstIndex(count: number, test: (index: number) => boolean): number {
  let low = 0
  let high = count
  while (low < high) {
    const middle = (low + high) >> 1
    if (test(middle)) high = middle
    else low = middle + 1
  }
  return low
}

/** All rows in their order: those in the range and the pinned ones drawn, the others as space. */
export function partsOf({ start, end }: Range, pinned: readonly number[], count: number): Part[] {
  const drawn = pinned
    .filter(at => at >= 0 && at < count)
    .map(at => ({ start: at, end: at + 1 }))
    .concat(end > start ? [{ start, end }] : [])
    .sort((a, b) => a.start - b.start)
  const parts: Part[] = []
  let done = 0
  for (const span of drawn) {
    const last = parts.at(-1)
    if (last && span.start <= done) {
      last.to = Math.max(last.to, span.end)
    } else {
      if (span.start > done) parts.push({ kind: 'gap', from: done, to: span.start })
      parts.push({ kind: 'rows', from: span.start, to: span.end })
    }
    done = parts.at(-1)!.to
  }
  if (done < count) parts.push({ kind: 'gap', from: done, to: count })
  return parts
}

/** A part's row, or the space of all its rows. */
interface Drawn extends Part {
  element: Element
}

/** What a column holds that is drawn in these parts. */
export function elementsOf(column: Element, parts: Part[]): Drawn[] {
  const drawn: Drawn[] = []
  let element = column.firstElementChild
  for (const { kind, from, to } of parts) {
    const size = kind === 'gap' ? to - from : 1
    for (let at = from; element && at < to; at += size) {
      drawn.push({ kind, element, from: at, to: at + size })
      element = element.nextElementSibling
    }
  }
  return drawn
}

/**
 * The measured heights of a list that grows at its end. Offsets are added up from the first row on
 * that changed: nearly always that is one of the last.
 */
export class RowHeights {
  #heights = new Float64Array(0)
  #offsets = new Float64Array(1)
  #known = 0

  offsets(count: number): Float64Array {
    if (this.#heights.length < count) {
      const heights = new Float64Array(count * 2).fill(ROW_ESTIMATE)
      const offsets = new Float64Array(count * 2 + 1)
      heights.set(this.#heights)
      offsets.set(this.#offsets)
      this.#heights = heights
      this.#offsets = offsets
    }
    const wanted = this.#offsets.subarray(0, count + 1)
    if (this.#known < count) {
      addUp(this.#heights, wanted, this.#known)
      this.#known = count
    }
    return wanted
  }

  /** Says whether that is news. */
  measured(at: number, height: number): boolean {
    if (height <= 0 || Math.abs(this.#heights[at]! - height) < 1) return false
    this.#heights[at] = height
    this.#known = Math.min(this.#known, at)
    return true
  }
}
