import { type RefObject, useLayoutEffect } from 'react'

const places = new Map<string, number>()

/** Every list stands where it was left, also after a session was open in between. */
export function useKeptScroll(scroller: RefObject<HTMLElement | null>, list: string): void {
  useLayoutEffect(() => {
    const element = scroller.current
    if (!element) return
    element.scrollTop = places.get(list) ?? 0
    const keep = () => places.set(list, element.scrollTop)
    element.addEventListener('scroll', keep, { passive: true })
    return () => element.removeEventListener('scroll', keep)
  }, [scroller, list])
}
