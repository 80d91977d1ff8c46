import { Component, type ReactNode, type RefObject } from 'react'
import { listItems } from './list-items'

interface SteadyListProps {
  grid: RefObject<HTMLElement | null>
  /** Names the list: each has its own place, and cards slide only within one. */
  list: string
  /** The order of its rows. */
  order: string
  children: ReactNode
}

interface Place {
  scrollTop: number
  /** Of what each row holds. Cards out of sight aren't laid out, and a new one wouldn't know its height. */
  heights: Map<string, number>
}

const SLIDE_MS = 200

type Boxes = Map<HTMLElement, DOMRect>

const places = new Map<string, Place>()

/**
 * Nothing jumps: reordered cards slide to their new place, so that whoever was about to press one
 * sees where it goes, and every list stands where it was left. A class, because only classes are
 * told right before the page changes.
 */
export class SteadyList extends Component<SteadyListProps> {
  override componentDidMount(): void {
    this.restore()
  }

  override componentWillUnmount(): void {
    this.keep(this.props.list)
  }

  override getSnapshotBeforeUpdate(before: SteadyListProps): Boxes | null {
    const { grid, list, order } = this.props
    if (before.list !== list) this.keep(before.list)
    if (!grid.current || before.list !== list || before.order === order) return null
    return new Map(listItems(grid.current).map(item => [item, item.getBoundingClientRect()]))
  }

  override componentDidUpdate(before: SteadyListProps, _: unknown, boxes: Boxes | null): void {
    if (before.list !== this.props.list) this.restore()
    const { current } = this.props.grid
    if (boxes && current) slide(current, boxes)
  }

  override render(): ReactNode {
    return this.props.children
  }

  private keep(list: string): void {
    const grid = this.props.grid.current
    const items = grid ? listItems(grid) : []
    const padding = items[0] ? 2 * Number.parseFloat(getComputedStyle(items[0]).paddingTop) : 0
    const heights = new Map(items.map(item => [nameOf(item), item.offsetHeight - padding]))
    places.set(list, { scrollTop: grid?.parentElement?.scrollTop ?? 0, heights })
  }

  private restore(): void {
    const grid = this.props.grid.current
    if (!grid?.parentElement) return
    const place = places.get(this.props.list)
    for (const item of place ? listItems(grid) : []) {
      const height = place?.heights.get(nameOf(item))
      if (height) item.style.containIntrinsicBlockSize = `auto ${height}px`
    }
    grid.parentElement.scrollTop = place?.scrollTop ?? 0
  }
}

function nameOf({ dataset }: HTMLElement): string {
  return dataset.sessionId ?? dataset.folderKey ?? ''
}

function slide(grid: HTMLElement, before: Boxes): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const items = listItems(grid)
  const added = items.filter(item => !before.has(item))
  // Until they are painted their height is a guess, and the others would start beside their old place.
  for (const item of added) item.style.contentVisibility = 'visible'
  // All are measured before the first one moves: each change would have the page laid out anew.
  const moves = items.map(item => ({
    item,
    from: before.get(item),
    to: item.getBoundingClientRect(),
  }))
  for (const { item, from, to } of moves) {
    if (!inView(to) && !(from && inView(from))) continue
    const x = (from?.x ?? to.x) - to.x
    const y = (from?.y ?? to.y) - to.y
    if (from && x === 0 && y === 0) continue
    item.animate(
      from ? { transform: [`translate(${x}px, ${y}px)`, 'none'] } : { opacity: [0, 1] },
      { duration: SLIDE_MS, easing: 'cubic-bezier(0.2, 0, 0, 1)' },
    )
  }
  setTimeout(() => {
    for (const item of added) item.style.contentVisibility = ''
  }, SLIDE_MS)
}

function inView({ top, bottom }: DOMRect): boolean {
  return bottom > 0 && top < innerHeight
}
