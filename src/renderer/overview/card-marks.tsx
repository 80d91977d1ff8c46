import { fmtClock } from '../../shared/accounts/usage'
import { type Overlap, overlapLabel } from '../../shared/concierge/overlap'
import { elapsedText } from '../motion/elapsed-text'
import { useElapsed } from '../motion/use-elapsed'

/** Who is at work: the session itself, or something beside it. */
export function RunnerTag({ label, aside = false }: { label: string; aside?: boolean }) {
  return (
    <span className={aside ? 'runner-tag aside' : 'runner-tag'} data-runner={label}>
      {label}
    </span>
  )
}

export function OverlapBadge({ overlap }: { overlap: Overlap }) {
  const conflict = overlap.peers.some(peer => peer.conflict)
  const label = overlapLabel(overlap)
  return (
    <span
      className="badge overlap-badge"
      data-card-overlap={conflict ? 'conflict' : 'overlap'}
      title={label}
    >
      {label}
    </span>
  )
}

/** `at`: an ISO time. */
export function CardTime({ label, at }: { label: string; at: string }) {
  return (
    <span>
      {label} <time dateTime={at}>{fmtClock(at)}</time>
    </span>
  )
}

/** Ticks by itself, so that the card around it isn't drawn again every second. */
export function Elapsed({ clock, since = null }: { clock: string; since?: number | null }) {
  const text = elapsedText(useElapsed(clock, since))
  return text && <span className="card-seconds figures">{text}</span>
}
