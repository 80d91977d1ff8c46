import type { CSSProperties } from 'react'

interface ShareProps {
  of: number
  /** Without it, that of the list around. */
  most?: number
}

/** How much of the largest one something is. It compares, and tells no state. */
export function Share({ of, most }: ShareProps) {
  return (
    <span
      className="share"
      aria-hidden="true"
      style={most === undefined ? undefined : mostOf(most)}
    >
      <i style={{ '--of': of } as CSSProperties} />
    </span>
  )
}

/** For the list whose bars compare: a larger one shortens them all without drawing them again. */
export function mostOf(most: number): CSSProperties {
  return { '--most': Math.max(1, most) } as CSSProperties
}
