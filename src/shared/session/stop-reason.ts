import { t } from '../i18n'
import {
  type EventKind,
  type EventOf,
  endsWithFailure,
  isEmptyTurn,
  isRateLimitRejected,
  type SessionEvent,
} from './events'
import type { StopReason, StopWatch } from './snapshot'
import { isLimitText } from './usage-limit-text'

const LIMIT_ERROR = 'rate_limit'

/** Begins the text that reports a server or network failure after the last retry. */
const API_ERROR_TEXT = 'API Error'

/** The turn moves on: whatever stopped the session before is over. */
const MOVING: StopWatch = { reason: null, rejectedAt: null, said: null, before: null }

/**
 * What may still arrive after a turn has closed. These are listed, and not their opposite, so that
 * a kind added later counts as movement.
 */
const TRAILING: ReadonlySet<EventKind> = new Set<EventKind>([
  'background_tasks',
  'permission_cancel',
  'task_started',
  'task_backgrounded',
  'task_settled',
  'task_output',
])

export function emptyStopWatch(): StopWatch {
  return MOVING
}

export function reduceStop(watch: StopWatch, event: SessionEvent): StopWatch {
  switch (event.kind) {
    case 'unknown':
    case 'premise_proposed':
    case 'premise_resolved':
    case 'instructions_changed':
      return watch
    case 'assistant_text': {
      const { text, error } = event
      return { reason: null, rejectedAt: watch.rejectedAt, said: { text, error }, before: null }
    }
    case 'rate_limit':
      return {
        ...watch,
        // A refusal without a time carries 0: a resume booked for 1970 would fire at once.
        rejectedAt: isRateLimitRejected(event) ? event.resetsAt || null : watch.rejectedAt,
        said: null,
      }
    case 'result':
      return {
        ...MOVING,
        // A command that needs no model says nothing about the turn that was stopped.
        reason: isEmptyTurn(event) ? (watch.before ?? watch.reason) : classify(event, watch),
      }
    case 'notice':
      return {
        ...watch,
        reason: watch.reason ?? (event.lost === true ? { kind: 'exited' } : null),
        said: null,
      }
    case 'init':
      return { ...MOVING, before: watch.reason ?? watch.before }
    default:
      return TRAILING.has(event.kind)
        ? { ...watch, said: null }
        : { ...MOVING, rejectedAt: watch.rejectedAt }
  }
}

/**
 * A limit stop is read only from what was said last: refusals also arrive within turns that go on,
 * and a limit can come without one. The refusal lends no more than the reset time.
 */
function classify(result: EventOf<'result'>, { said, rejectedAt }: StopWatch): StopReason | null {
  if (!endsWithFailure(result) || said === null) return null
  // Not every version has the word, and the sentence changes.
  if (said.error === LIMIT_ERROR || isLimitText(said.text)) {
    return { kind: 'rate_limit', resetsAt: rejectedAt }
  }
  return said.text.startsWith(API_ERROR_TEXT) ? { kind: 'api_error' } : null
}

/** `claude` gives reset times in seconds or in milliseconds. */
export function resetMillis(resetsAt: number): number {
  return resetsAt < 1e12 ? resetsAt * 1000 : resetsAt
}

/** The latest reset that still lies ahead, in milliseconds. */
export function latestPendingReset(reasons: StopReason[], now: number): number | null {
  let latest: number | null = null
  for (const reason of reasons) {
    if (reason.kind !== 'rate_limit' || reason.resetsAt === null) continue
    const at = resetMillis(reason.resetsAt)
    if (at > now && (latest === null || at > latest)) latest = at
  }
  return latest
}

/** The kind that all reasons share, or null. */
export function stoppedKindOf(reasons: StopReason[]): StopReason['kind'] | null {
  const kind = reasons[0]?.kind ?? null
  return reasons.every(reason => reason.kind === kind) ? kind : null
}

export function stopKindLabel(kind: StopReason['kind']): string {
  const texts = t.overview.stopped
  return { rate_limit: texts.rateLimit, api_error: texts.apiError, exited: texts.exited }[kind]
}

/** Follows a count of stopped sessions; empty for mixed reasons, so that none hides another. */
export function stoppedWhy(reasons: StopReason[]): string {
  const kind = stoppedKindOf(reasons)
  if (!kind) return ''
  const texts = t.overview.stopped
  return { rate_limit: texts.byRateLimit, api_error: texts.byApiError, exited: texts.byExited }[
    kind
  ]
}
