/** How much of the largest one something is. It compares, and tells no state. */
export function Share({ of, most }: { of: number; most: number }) {
  const share = most > 0 ? Math.min(1, Math.max(0, of / most)) : 0
  return (
    <span className="share" aria-hidden="true">
      <i style={{ transform: `scaleX(${share})` }} />
    </span>
  )
}
