import { useEffect, useReducer } from 'react'

/** Later than the reset itself, whose exact moment still counts as before it. */
const AFTER_MS = 1000
const LONGEST_TIMER_MS = 2 ** 31 - 1

/**
 * Draws the component again once a time (epoch ms) has passed. What depends on the clock would stand
 * there for ever in a window where nothing runs.
 */
export function useResetTick(at: number | null): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    if (at === null) return
    const wait = Math.max(0, at - Date.now()) + AFTER_MS
    const timer = setTimeout(redraw, Math.min(wait, LONGEST_TIMER_MS))
    return () => clearTimeout(timer)
  }, [at])
}
