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

const SLIDE: KeyframeAnimationOptions = {
  duration: 200,
  easing: 'cubic-bezier(0.2, 0, 0, 1)',
}

interface Boxes {
  /** Where the scrolled area begins. */
  top: number
  scrollTop: number
  items: Map<HTMLElement, DOMRect>
}

const places = new Map<string, Place>()

/**
 * Nothing jumps: cards slide to their new place when the order changes, so that whoever was about to
 * press one sees where it goes, and every list stands where it was left. A class, because only
 * classes are told right before the page changes.
 */
export class SteadyList extends Component<SteadyListProps> {
  private top = 0
  private moves: Animation[] = []
  private readonly sizes = new ResizeObserver(() => this.followHead())

  override componentDidMount(): void {
    this.restore()
    const box = this.props.grid.current?.parentElement
    if (!box) return
    this.top = box.getBoundingClientRect().top
    this.sizes.observe(box)
  }

  override componentWillUnmount(): void {
    this.sizes.disconnect()
    this.keep(this.props.list)
  }

  override getSnapshotBeforeUpdate(before: SteadyListProps): Boxes | null {
    const { grid, list, order } = this.props
    if (before.list !== list) {
      this.keep(before.list)
      return null
    }
    // Most pushes leave the order as it is, and to measure all cards lays out the page once more.
    return grid.current && before.order !== order ? boxesOf(grid.current) : null
  }

  override componentDidUpdate(before: SteadyListProps, _: unknown, boxes: Boxes | null): void {
    if (before.list !== this.props.list) this.restore()
    const { current } = this.props.grid
    if (!boxes || !current) return
    // A card still on its way starts again from where it is seen.
    for (const move of this.moves) move.cancel()
    this.moves = slide(current, boxes)
  }

  override render(): ReactNode {
    return this.props.children
  }

  /** Several notices over the list take a line of their own, and leave it again. */
  private followHead(): void {
    const grid = this.props.grid.current
    if (!grid?.parentElement) return
    const { top } = grid.parentElement.getBoundingClientRect()
    const moved = this.top - top
    this.top = top
    if (moved === 0 || isStill()) return
    grid.animate({ transform: [`translateY(${moved}px)`, 'none'] }, SLIDE)
  }

  private keep(list: string): void {
    const grid = this.props.grid.current
    const items = grid ? listItems(grid) : []
    const padding = paddingOf(items[0])
    const heights = new Map(items.map(item => [nameOf(item), item.offsetHeight - padding]))
    places.set(list, { scrollTop: grid?.parentElement?.scrollTop ?? 0, heights })
  }

  private restore(): void {
    const grid = this.props.grid.current
    if (!grid?.parentElement) return
    const place = places.get(this.props.list)
    for (const item of place ? listItems(grid) : []) {
      const height = place?.heights.get(nameOf(item))
      if (height) assumeHeight(item, height)
    }
    grid.parentElement.scrollTop = place?.scrollTop ?? 0
  }
}

function nameOf({ dataset }: HTMLElement): string {
  return dataset.sessionId ?? dataset.folderKey ?? ''
}

function paddingOf(item: HTMLElement | undefined): number {
  return item ? 2 * Number.parseFloat(getComputedStyle(item).paddingTop) : 0
}

function assumeHeight(item: HTMLElement, height: number): void {
  item.style.containIntrinsicBlockSize = `auto ${height}px`
}

function boxesOf(grid: HTMLElement): Boxes {
  return {
    top: topOf(grid),
    scrollTop: grid.parentElement?.scrollTop ?? 0,
    items: new Map(listItems(grid).map(item => [item, item.getBoundingClientRect()])),
  }
}

function slide(grid: HTMLElement, before: Boxes): Animation[] {
  const items = listItems(grid)
  const added = items.filter(item => !before.items.has(item))
  // Until they are painted their height is a guess, and the others would start beside their old place.
  for (const item of added) item.style.contentVisibility = 'visible'
  // The platform keeps to a card that it takes for the reader's place, even on its way to the top.
  if (grid.parentElement) grid.parentElement.scrollTop = before.scrollTop
  // All are measured before the first one moves: each change would have the page laid out anew.
  const moves = items.map(item => ({
    item,
    from: before.items.get(item),
    to: item.getBoundingClientRect(),
  }))
  // Back before it is painted: Chromium loses parts of a card that changes afterwards.
  const padding = paddingOf(added[0])
  for (const { item, from, to } of moves) {
    if (from) continue
    assumeHeight(item, to.height - padding)
    item.style.contentVisibility = ''
  }
  if (isStill()) return []
  // The way of the whole list is its own.
  const moved = before.top - topOf(grid)
  return moves.flatMap(({ item, from, to }) => {
    if (!from) {
      if (inView(to)) item.animate({ opacity: [0, 1] }, SLIDE)
      return []
    }
    const x = from.x - to.x
    const y = from.y - to.y - moved
    if ((x === 0 && y === 0) || !(inView(from) || inView(to))) return []
    return item.animate({ transform: [`translate(${x}px, ${y}px)`, 'none'] }, SLIDE)
  })
}

/** Of what scrolls: the list's own top also moves when it is scrolled. */
function topOf(grid: HTMLElement): number {
  return grid.parentElement?.getBoundingClientRect().top ?? 0
}

function isStill(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches
}

function inView({ top, bottom }: DOMRect): boolean {
  return bottom > 0 && top < innerHeight
}
