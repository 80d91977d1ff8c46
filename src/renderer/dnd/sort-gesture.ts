import { isComposing } from '../keys/is-composing'
import { isModalOpen } from '../modal/open-dialogs'
import { type Slot, settleOffset, sortIndex, sortShift } from './sort-slots'

/** A release further from the list than this changes nothing. */
const SORT_OUTSIDE_PX = 32
const LIFT_PX = 4
/** As long as `--calm`, in which the row slides into its place. */
const SETTLE_MS = 200

type SortingKey = (event: KeyboardEvent) => void

let sortingKey: SortingKey | null = null

// Registered as the module loads: before the Escape listener of any drawer, which would otherwise
// close the drawer with the key that ends the drag.
if (typeof window !== 'undefined') {
  window.addEventListener('keydown', event => sortingKey?.(event), true)
}

interface GestureOptions {
  list: HTMLElement
  id: string
  start: Pick<PointerEvent, 'clientX' | 'clientY' | 'pointerId'>
  /** Told while a row is lifted or settling. */
  onSorting(id: string | null): void
  /** Has the new order on the page when it returns. */
  onMove(id: string, to: number): void
  onEnd(): void
}

/**
 * One press on a row of a list. Until the pointer has moved, it is a click like any other. While the
 * row moves, the page's order stays as it is: cards are pushed at any moment, and a changed order
 * would lose the row under the pointer.
 */
export class SortGesture {
  private phase: 'pressed' | 'lifted' | 'settling' | 'done' = 'pressed'
  private rows: HTMLElement[] = []
  private slots: Slot[] = []
  private from = 0
  private to = 0
  private outside = false
  private landing = 0
  private timer = 0
  private readonly still = matchMedia('(prefers-reduced-motion: reduce)').matches

  constructor(private readonly options: GestureOptions) {
    window.addEventListener('pointermove', this.onPointerMove)
    window.addEventListener('pointerup', this.onPointerUp)
    window.addEventListener('pointercancel', this.onPointerCancel)
    sortingKey = this.onKey
  }

  /** The rows have changed, or the list goes away. */
  abort(): void {
    if (this.phase === 'pressed') this.end()
    else if (this.phase === 'lifted') this.settle(false)
    else if (this.phase === 'settling') this.finish(false)
  }

  /** The list is gone: there is nothing left to settle into. */
  drop(): void {
    this.abort()
    if (this.phase === 'settling') this.finish(false)
  }

  private readonly onPointerMove = (event: PointerEvent) => {
    const { start, list } = this.options
    const dy = event.clientY - start.clientY
    if (this.phase === 'pressed') {
      if (Math.hypot(event.clientX - start.clientX, dy) < LIFT_PX) return
      if (!this.lift()) return this.end()
    }
    if (this.phase !== 'lifted') return
    event.preventDefault()
    const box = list.getBoundingClientRect()
    this.outside =
      event.clientX < box.left - SORT_OUTSIDE_PX ||
      event.clientX > box.right + SORT_OUTSIDE_PX ||
      event.clientY < box.top - SORT_OUTSIDE_PX ||
      event.clientY > box.bottom + SORT_OUTSIDE_PX
    this.to = this.outside ? this.from : sortIndex(this.slots, this.from, dy)
    this.shift(dy, this.to)
  }

  private readonly onPointerUp = () => {
    if (this.phase === 'pressed') return this.end()
    if (this.phase !== 'lifted') return
    swallowClick()
    this.settle(true)
  }

  private readonly onPointerCancel = () => {
    if (this.phase === 'pressed') this.end()
    else if (this.phase === 'lifted') this.settle(false)
  }

  private readonly onKey: SortingKey = event => {
    if (this.phase !== 'lifted' || isComposing(event) || isModalOpen()) return
    if (event.key === 'Escape') {
      window.addEventListener('pointerup', swallowClick, { once: true, capture: true })
      this.settle(false)
    } else if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') {
      return
    }
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  private lift(): boolean {
    const { list, id, start } = this.options
    this.rows = [...list.querySelectorAll<HTMLElement>('[data-sort-id]')]
    this.from = this.rows.findIndex(row => row.dataset.sortId === id)
    const row = this.rows[this.from]
    if (!row) return false
    this.phase = 'lifted'
    this.to = this.from
    this.slots = this.rows.map(other => {
      const { top, height } = other.getBoundingClientRect()
      return { top, height }
    })
    try {
      row.setPointerCapture(start.pointerId)
    } catch {
      // The pointer is already gone; its end arrives all the same.
    }
    for (const element of [list, document.documentElement]) element.dataset.sorting = ''
    row.dataset.sort = 'lifted'
    this.options.onSorting(id)
    return true
  }

  private shift(dy: number, to: number): void {
    for (const [index, row] of this.rows.entries()) {
      const by = index === this.from ? dy : sortShift(this.slots, this.from, to, index)
      row.style.transform = by === 0 ? '' : `translateY(${by}px)`
    }
  }

  private settle(commit: boolean): void {
    this.phase = 'settling'
    this.landing = commit && !this.outside ? this.to : this.from
    this.rows[this.from]!.dataset.sort = 'settling'
    this.shift(settleOffset(this.slots, this.from, this.landing), this.landing)
    this.timer = window.setTimeout(() => this.finish(true), this.still ? 0 : SETTLE_MS)
  }

  private finish(settled: boolean): void {
    const { list, id, onMove, onSorting } = this.options
    // The new order and the end of the shifts reach the screen together, so nothing jumps.
    if (settled && this.landing !== this.from) onMove(id, this.landing)
    for (const row of this.rows) {
      row.style.transform = ''
      delete row.dataset.sort
    }
    for (const element of [list, document.documentElement]) delete element.dataset.sorting
    onSorting(null)
    this.end()
  }

  private end(): void {
    this.phase = 'done'
    clearTimeout(this.timer)
    window.removeEventListener('pointermove', this.onPointerMove)
    window.removeEventListener('pointerup', this.onPointerUp)
    window.removeEventListener('pointercancel', this.onPointerCancel)
    if (sortingKey === this.onKey) sortingKey = null
    this.options.onEnd()
  }
}

/** The click that follows a release would open the row under the pointer. */
function swallowClick(): void {
  const swallow = (event: MouseEvent) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('click', swallow, { once: true, capture: true })
  setTimeout(() => window.removeEventListener('click', swallow, true))
}
