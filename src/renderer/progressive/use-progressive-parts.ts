import { useProgressive } from './use-progressive'

/** How many parts of a long list may be drawn now, when they have as many rows as `sizes` tells. */
export function useProgressiveParts(sizes: number[], first: number): number {
  const total = sizes.reduce((sum, size) => sum + size, 0)
  const drawn = useProgressive(total, first)
  let before = 0
  const next = sizes.findIndex((size, at) => {
    // Of a large part only the first rows are drawn at once: it does the rest by itself.
    const waits = at > 0 && before + Math.min(size, first) > drawn
    before += size
    return waits
  })
  return next < 0 ? sizes.length : next
}
