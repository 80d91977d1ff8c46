import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { listItems } from './list-items'

/**
 * Keeps the hands in the list. When the card with the focus goes away, the one in its place gets it;
 * a folder that opens hands it to its first card, and takes it back when it closes.
 */
export function useKeptFocus(
  grid: RefObject<HTMLElement | null>,
  order: string,
  openFolder: string | null,
): void {
  const held = useRef<HTMLElement | null>(null)
  const items = useRef<HTMLElement[]>([])
  const folder = useRef(openFolder)

  useEffect(() => {
    const onFocus = ({ target }: Event) => {
      held.current = items.current.find(item => item.contains(target as Node)) ?? null
    }
    // Pressed beside all cards, the user lets go of them.
    const onPress = ({ target }: Event) => {
      if (!grid.current?.contains(target as Node)) held.current = null
    }
    document.addEventListener('focusin', onFocus)
    document.addEventListener('pointerdown', onPress)
    return () => {
      document.removeEventListener('focusin', onFocus)
      document.removeEventListener('pointerdown', onPress)
    }
  }, [grid])

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when a row has come, gone or moved
  useLayoutEffect(() => {
    const before = items.current
    const now = grid.current ? listItems(grid.current) : []
    items.current = now
    const left = folder.current
    folder.current = openFolder
    if (document.activeElement !== document.body) return
    if (left !== openFolder) {
      const from = now.find(item => item.dataset.folderKey === left)
      focusOn(openFolder === null ? from : now[0])
    } else if (held.current && !held.current.isConnected) {
      focusOn(now[Math.min(before.indexOf(held.current), now.length - 1)])
    }
  }, [grid, order, openFolder])
}

function focusOn(item: HTMLElement | undefined): void {
  item?.focus({ preventScroll: true })
}
