import { useEffect, useState } from 'react'

/**
 * How many rows of a long list may be drawn now: `first` at once, and as many more after each painted
 * frame. It never shrinks: what was drawn whole is drawn whole again when its rows are replaced.
 */
export function useProgressive(total: number, first: number): number {
  const [count, setCount] = useState(first)
  useEffect(() => {
    if (count >= total) return
    let timer: ReturnType<typeof setTimeout> | undefined
    // The frame's own turn is still before its painting: more rows there would delay it.
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => setCount(count + first))
    })
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [count, total, first])
  return Math.min(count, total)
}
