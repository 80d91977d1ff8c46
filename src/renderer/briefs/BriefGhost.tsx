import './briefs.css'

const BARS = { paragraph: 3, list: 2, line: 1, tail: 1 } as const

/** Keeps the place of a text that is being written. */
export function BriefGhost({ shape }: { shape: keyof typeof BARS }) {
  return (
    <span className="ghost" data-shape={shape} aria-hidden="true">
      {Array.from({ length: BARS[shape] }, (_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: bars that never change
        <i key={at} />
      ))}
    </span>
  )
}
