import './mark.css'
import { t } from '../../shared/i18n'
import type { MarkKind, RowMark } from '../../shared/rooms/session-room'

// Strokes only, on a grid of 14: a point is a line without length. Each state has a shape of its own,
// for those who don't tell the colours apart.
const SHAPES: Record<MarkKind | 'still', string> = {
  run: 'M11.6 7A4.6 4.6 0 1 1 7 2.4',
  aside: 'M11.6 7A4.6 4.6 0 1 1 7 2.4',
  still: 'M11.6 7A4.6 4.6 0 1 1 7 2.4 4.6 4.6 0 0 1 11.6 7',
  you: 'M7 7v.01',
  err: 'M7 7v.01',
  wait: 'M11.4 7A4.4 4.4 0 1 1 7 2.6 4.4 4.4 0 0 1 11.4 7',
  done: 'm3.5 7.4 2.4 2.4 4.6-5.2',
}

/** How a session stands: with the reason of a stopped row, the only colour of the new layout. */
export function Mark({ kind, still, ci, call }: Partial<RowMark> & { kind: MarkKind }) {
  const className = ['mark', kind, still && 'still', ci && 'ci', call].filter(Boolean).join(' ')
  return (
    <svg
      className={className}
      viewBox="0 0 14 14"
      role="img"
      aria-label={labelOf(kind, ci, call)}
      data-mark={kind}
    >
      {kind === 'you' && call !== 'news' && <path className="mark-halo" d={SHAPES.you} />}
      <path d={SHAPES[still ? 'still' : kind]} />
      {still && <path className="mark-core" d={SHAPES.you} />}
      {kind === 'err' && <path className="mark-sign" d="M7 4v3.2M7 10v.01" />}
    </svg>
  )
}

function labelOf(kind: MarkKind, ci: RowMark['ci'], call: RowMark['call']): string {
  const texts = t.nextShell
  if (ci) return texts.ciMark
  return call === 'news' ? texts.newsMark : texts.marks[kind]
}
