import { type ReactNode, useState } from 'react'
import { t } from '../../shared/i18n'
import { activityLabel } from '../../shared/session/activity'
import type { Activity } from '../../shared/session/snapshot'
import { Mark } from '../icons/Mark'
import { elapsedText, ember, resetTimeText } from './elapsed-text'
import { Beat, EmberDot, Halo } from './marks'
import { useElapsed } from './use-elapsed'

interface ActivityStripProps {
  /** Whose activity it is: seconds and a pressed "Interrupt" never pass to another session. */
  sessionId: string
  activity: Activity | null
  stalled: boolean
  onCancel?(): void
  /** Counts from here (epoch ms) instead of from the activity's start. */
  since?: number | null
  /** How the session stands when nothing goes on: spoken once an activity has ended. */
  rest?: string
  /** Stands in its place when nothing goes on. */
  stopped?: ReactNode
  /** "next": one ring tells it all, in the new layout. */
  look?: 'next'
}

/** What a session does now, always in sight between the conversation and the composer. */
export function ActivityStrip({ activity, rest, stopped, ...props }: ActivityStripProps) {
  return (
    // Always there: a region that goes with its activity can't speak of the end.
    <div
      className={activity || stopped ? 'activity-now' : 'spoken'}
      role="status"
      aria-live="polite"
    >
      {/* Ends with the activity, and with it the waiting for an interruption. */}
      {activity ? (
        <Strip key={props.sessionId} activity={activity} {...props} />
      ) : (
        (stopped ?? rest)
      )}
    </div>
  )
}

function Strip(props: Omit<ActivityStripProps, 'rest' | 'stopped'> & { activity: Activity }) {
  const { activity, stalled, onCancel, since, look } = props
  const [cancelling, setCancelling] = useState(false)
  // What was interrupted is over, though something else may go on in the background: the next turn
  // must find its button as it should be.
  if (cancelling && !onCancel) setCancelling(false)
  const seconds = useElapsed(clockKey(activity), since)
  const limited = activity.kind === 'rate_limited'
  const detail = limited ? resetTimeText(activity.resetsAt) : elapsedText(seconds)
  const line = activity.kind === 'setup' ? activity.progress?.line : null
  const tone = look ?? (stalled || limited ? 'tone-waiting' : 'tone-running')
  return (
    <div className={`activity-strip ${tone}`} data-stalled={stalled || undefined}>
      {look ? (
        <Mark kind="run" still={stalled || limited || ember(activity)} />
      ) : limited ? (
        <Halo />
      ) : ember(activity) ? (
        <EmberDot />
      ) : (
        <Beat />
      )}
      <b className="clip">
        {cancelling ? t.chat.cancelling : stalled ? t.chat.stalled : activityLabel(activity)}
      </b>
      {/* Read aloud with the rest, but not again at every second and line. */}
      {detail && (
        <span className="figures muted" aria-live="off">
          {detail}
        </span>
      )}
      {line && (
        <span className="mono caption muted clip" aria-live="off" data-setup-line="">
          {line}
        </span>
      )}
      {onCancel && (
        <button
          type="button"
          className="btn small"
          data-cancel=""
          disabled={cancelling}
          onClick={() => {
            setCancelling(true)
            onCancel()
          }}
        >
          {cancelling ? t.chat.cancelWait : t.chat.cancel}
        </button>
      )}
    </div>
  )
}

function clockKey(activity: Activity): string {
  const step =
    activity.kind === 'tool'
      ? activity.label
      : activity.kind === 'setup'
        ? activity.progress?.index
        : ''
  return `${activity.kind}:${step ?? ''}`
}
