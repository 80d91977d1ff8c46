import { type RefObject, useEffect, useRef } from 'react'
import { isModalOpen } from '../modal/open-dialogs'
import { listItems } from './list-items'

/**
 * Keeps the hands in the list. A card gets the focus back from a button of its own that has gone; when
 * the card itself goes away, the one in its place gets it; a folder that opens hands it to its first
 * card, and takes it back when it closes.
 */
export function useKeptFocus(grid: RefObject<HTMLElement | null>, openFolder: string | null): void {
  const held = useRef<HTMLElement | null>(null)
  /** Where it stood last. */
  const place = useRef(0)
  const folder = useRef(openFolder)

  useEffect(() => {
    const follow = ({ type, target }: Event) => {
      // A dialog only borrows the hands. What they held may be gone when it closes.
      if (isModalOpen()) return
      const items = itemsOf(grid)
      const at = items.findIndex(item => item.contains(target as Node))
      // Pressed beside all cards, the user lets go of them.
      if (at < 0) held.current = null
      else if (type === 'focusin') {
        held.current = items[at]!
        place.current = at
      }
    }
    document.addEventListener('focusin', follow)
    document.addEventListener('pointerdown', follow)
    return () => {
      document.removeEventListener('focusin', follow)
      document.removeEventListener('pointerdown', follow)
    }
  }, [grid])

  // At every drawing, as any push can take a button away. A dialog that closes with it has given the
  // focus back by now.
  useEffect(() => {
    const left = folder.current
    folder.current = openFolder
    if (!held.current && left === openFolder) return
    const items = itemsOf(grid)
    const at = held.current ? items.indexOf(held.current) : -1
    if (at >= 0) place.current = at
    if (document.activeElement !== document.body) return
    const next =
      left !== openFolder &&
      (openFolder ? items[0] : items.find(item => item.dataset.folderKey === left))
    ;(next || items[Math.min(place.current, items.length - 1)])?.focus({ preventScroll: true })
  })
}

function itemsOf({ current }: RefObject<HTMLElement | null>): HTMLElement[] {
  return current ? listItems(current) : []
}
