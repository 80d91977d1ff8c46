import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { handsFree } from './hands-free'

/**
 * Buttons of a part go with what they did. Then the part itself has the focus (its `tabIndex` is -1),
 * and Tab goes on from there instead of from the top of the window.
 */
export function useKeptHands(part: RefObject<HTMLElement | null>): void {
  const held = useRef(false)
  useEffect(() => {
    const follow = ({ target }: Event) => {
      held.current = part.current?.contains(target as Node) === true
    }
    document.addEventListener('focusin', follow)
    document.addEventListener('pointerdown', follow)
    return () => {
      document.removeEventListener('focusin', follow)
      document.removeEventListener('pointerdown', follow)
    }
  }, [part])
  // At every drawing, as each can take a button away.
  useLayoutEffect(() => {
    if (held.current && handsFree()) part.current?.focus({ preventScroll: true })
  })
}
