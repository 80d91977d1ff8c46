import './writing.css'
import { WRITE_PHASES, type WritePhase } from '../../../shared/github/pr-brief'
import { t } from '../../../shared/i18n'

interface Bar {
  /** Of the line, in per cent. */
  width: number
  big?: boolean
  lead?: 'chip' | 'label' | 'stop' | 'bullet'
}

/** What a text will look like that isn't there yet. */
const SHAPES = {
  summary: [
    { width: 94, big: true },
    { width: 62, big: true },
  ],
  behaviors: [{ width: 34 }, { width: 78, lead: 'stop' }, { width: 64, lead: 'stop' }],
  decisions: [
    { width: 46, lead: 'chip' },
    { width: 70, lead: 'label' },
    { width: 52, lead: 'label' },
  ],
  risks: [{ width: 52, lead: 'chip' }, { width: 76 }, { width: 48, lead: 'label' }],
  answer: [
    ...[{ width: 96 }, { width: 88 }, { width: 42 }],
    ...([62, 54, 46] as const).map(width => ({ width, lead: 'bullet' as const })),
  ],
} satisfies Record<string, Bar[]>

/**
 * Holds the place of a text that is being written, so that nothing below it jumps. Only the `live`
 * one shimmers: what comes there is next.
 */
export function Ghost({ shape, live }: { shape: keyof typeof SHAPES; live: boolean }) {
  const bars: Bar[] = SHAPES[shape]
  return (
    <span className={live ? 'writing-ghost live' : 'writing-ghost'} data-ghost={shape} aria-hidden>
      {bars.map(({ width, big, lead }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: bars that never change
        <span key={at}>
          {lead && <i data-lead={lead} />}
          <i className={big ? 'big' : undefined} style={{ width: `${width}%` }} />
        </span>
      ))}
    </span>
  )
}

/** Flows while the text under a heading is being written. */
export function Flow({ on }: { on: boolean }) {
  return (
    <span className="writing-flow" aria-hidden data-flow={on}>
      {on && (
        <span className="rail aside">
          <i />
        </span>
      )}
    </span>
  )
}

/** How far a writer is, with what it passed and what is to come. */
export function Phases({ phases = [], seconds }: { phases?: WritePhase[]; seconds: number }) {
  const { writing, phase, step, seconds: inSeconds } = t.github.understand
  const now = phases.at(-1)
  const markOf = (one: WritePhase) => {
    if (one === now) return 'now'
    if (phases.includes(one)) return 'done'
    return now && WRITE_PHASES.indexOf(one) < WRITE_PHASES.indexOf(now) ? 'skipped' : 'later'
  }
  return (
    <span className="writing-phases" role="status">
      {now
        ? WRITE_PHASES.map(one => (
            <span key={one} data-phase={markOf(one)} aria-hidden={one !== now}>
              {one === now ? phase[one] : step[one]}
            </span>
          ))
        : writing}
      {now && (
        <span className="figures" aria-hidden>
          {inSeconds(seconds)}
        </span>
      )}
    </span>
  )
}
