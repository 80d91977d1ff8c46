import { useEffect } from 'react'

/** How long a scrollbar stays after its element has moved. */
const SCROLLING_LINGER_MS = 900

const MARK = 'data-nx-scrolling'

/** Marks whatever scrolls, as long as it does: the styles draw its bar only then. */
export function useScrollingMarks(): void {
  useEffect(() => {
    const timers = new Map<Element, number>()
    const onScroll = ({ target }: Event) => {
      const element = target instanceof Element ? target : document.documentElement
      const running = timers.get(element)
      if (running === undefined) element.setAttribute(MARK, '')
      clearTimeout(running)
      const end = () => {
        timers.delete(element)
        element.removeAttribute(MARK)
      }
      timers.set(element, window.setTimeout(end, SCROLLING_LINGER_MS))
    }
    // These events don't climb: only on their way down does one listener hear them all.
    document.addEventListener('scroll', onScroll, { capture: true, passive: true })
    return () => {
      document.removeEventListener('scroll', onScroll, { capture: true })
      for (const [element, timer] of timers) {
        clearTimeout(timer)
        element.removeAttribute(MARK)
      }
    }
  }, [])
}
