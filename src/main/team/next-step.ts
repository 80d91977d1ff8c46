import type { EventOf } from '../../shared/session/events'
import type { StopReason } from '../../shared/session/snapshot'
import type { SessionState } from '../../shared/session/state'
import type { TurnEnd } from '../../shared/session/turn-end'

// What comes next for a session of a team is read from how things are now, and from no moment that
// passes: whoever is asked again, at any time, answers the same.

/** How the last turn of a session's process ended. "lost": in a failure that passes. */
export type LastEnd = 'done' | 'limit' | 'lost' | 'failed' | 'stopped'

export interface SessionFacts {
  state: SessionState
  /** A start, a setup, a handover, its removal, or words of the person that go first. */
  busy: boolean
  /** A new manager first reads what it leads. */
  begun: boolean
  /** The person stopped this member, and its manager hasn't decided since. */
  stopped: boolean
  /** Since the process started. */
  ended: LastEnd | null
  /** It goes on by itself: once a usage limit has reset, or a while after a failure that passes. */
  booked: boolean
  /** Letters that may be written as soon as it can take them. */
  letters: number
  /** Letters that wait for the person's word. */
  held: number
  /** One of them has come since the application started, and nobody has tried to start it for that. */
  news: boolean
}

export type NextStep =
  | { kind: 'write' }
  | { kind: 'wake' }
  /** `on`: who or what makes the next move; null when nothing waits. */
  | { kind: 'rest'; on: 'itself' | 'person' | 'manager' | 'time' | null }

export function nextStep(facts: SessionFacts): NextStep {
  const { state, ended, letters, held } = facts
  const rest = (on: (NextStep & { kind: 'rest' })['on']): NextStep => ({ kind: 'rest', on })
  if (letters + held === 0) return rest(null)
  if (state === 'pending' || state === 'waiting_permission') return rest('person')
  if (facts.busy || state === 'running' || state === 'starting') return rest('itself')
  if (facts.stopped) return rest('manager')
  if (letters === 0 || !facts.begun) return rest('person')
  if (facts.booked) return rest('time')
  if (state === 'dormant') return facts.news ? { kind: 'wake' } : rest('person')
  const mayGoOn = ended === null || ended === 'done'
  return state === 'exited' || !mayGoOn ? rest('person') : { kind: 'write' }
}

/** Null for a command that needed no model: it says nothing about the work before it. */
export function lastEndOf(
  { event, empty }: TurnEnd,
  { reason, byManager, words }: { reason: StopReason | null; byManager: boolean; words: string },
): LastEnd | null {
  if (empty && !event.isError) return null
  // What it wrote before still follows.
  if (byManager) return 'done'
  if (event.subtype === 'error_during_execution') return event.unasked ? 'lost' : 'stopped'
  if (reason?.kind === 'rate_limit') return 'limit'
  if (!event.isError && reason === null) return 'done'
  return passes(event, words) ? 'lost' : 'failed'
}

/** Whether the same may well succeed a little later: the server was busy or down, or out of reach. */
function passes({ apiStatus, terminalReason }: EventOf<'result'>, words: string): boolean {
  if (!words.startsWith('API Error') && terminalReason !== 'api_error') return false
  // Earlier versions only say it in words.
  const status = apiStatus ?? Number(/\b[45]\d\d\b/.exec(words)?.[0] ?? 0)
  if (status > 0) return status >= 500 || status === 408 || status === 429
  return terminalReason === 'api_error' || /connection|network|timed out|fetch failed/i.test(words)
}
