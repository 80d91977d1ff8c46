import { Component, type ReactNode, type RefObject } from 'react'
import { listItems } from './list-items'

interface SlidingProps {
  grid: RefObject<HTMLElement | null>
  /** Names the list: cards slide within one, never from one to another. */
  list: string
  /** The order of its rows. */
  order: string
  children: ReactNode
}

type Places = Map<HTMLElement, DOMRect>

/**
 * Lets cards slide to their new place when the list is reordered: whoever was about to press one
 * sees where it goes. A class, because only classes are told right before the page changes.
 */
export class Sliding extends Component<SlidingProps> {
  override getSnapshotBeforeUpdate(before: SlidingProps): Places | null {
    const { grid, list, order } = this.props
    if (!grid.current || before.list !== list || before.order === order) return null
    return new Map(listItems(grid.current).map(item => [item, item.getBoundingClientRect()]))
  }

  override componentDidUpdate(_props: SlidingProps, _state: unknown, before: Places | null): void {
    const grid = this.props.grid.current
    if (!before || !grid || matchMedia('(prefers-reduced-motion: reduce)').matches) return
    const moves = listItems(grid).map(item => ({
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
        { duration: 200, easing: 'cubic-bezier(0.2, 0, 0, 1)' },
      )
    }
  }

  override render(): ReactNode {
    return this.props.children
  }
}

function inView({ top, bottom }: DOMRect): boolean {
  return bottom > 0 && top < innerHeight
}
