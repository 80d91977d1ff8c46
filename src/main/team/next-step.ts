import type { SessionRecord } from '../../shared/session/record'
import type { SessionState } from '../../shared/session/state'
import type { HowEnded } from '../../shared/session/turn-end'
import type { MemberPhase } from '../../shared/team/member-run'

// What comes next in a team is read from how things are now, and from no moment that passes: whoever is
// asked again, at any time, answers the same.

const MINUTE_MS = 60_000
/** Whoever opens the application so long after a reset decides what is still to go on. */
const FORGOTTEN_MS = 12 * 60 * MINUTE_MS
/** Failures in a row after which it is left to people. */
const MOST_RETRIES = 20
const LONGEST_PAUSE_MS = 30 * MINUTE_MS
/** What a turn left running may hold the end of the work back for so long. */
export const HELD_MINUTES = 30

/** Who or what makes the next move; null when nothing waits. */
type Mover = 'itself' | 'person' | 'manager' | 'time' | null

interface Rest {
  kind: 'rest'
  on: Mover
}

const rest = (on: Mover): Rest => ({ kind: 'rest', on })

// Its letters

export interface SessionFacts {
  state: SessionState
  /** A start, a setup, a handover, its removal, or words of the person that go first. */
  busy: boolean
  /** A new manager first reads what it leads. */
  begun: boolean
  /** The person stopped this member, and its manager hasn't decided since. */
  stopped: boolean
  /** Null since its process started, or since it was sent back to work. */
  ended: HowEnded | null
  /** It goes on by itself: once a usage limit has reset, or a while after a failure that passes. */
  booked: boolean
  /** Letters that may be written as soon as it can take them. */
  letters: number
  /** Letters that wait for the person's word. */
  held: number
  /** One of them has come since the application started, and nobody has tried to start it for that. */
  news: boolean
}

export type NextStep = Rest | { kind: 'write' } | { kind: 'wake' }

export function nextStep(facts: SessionFacts): NextStep {
  const { state, ended, letters, held } = facts
  if (letters + held === 0) return rest(null)
  if (state === 'pending' || state === 'waiting_permission') return rest('person')
  if (facts.busy || state === 'running' || state === 'starting') return rest('itself')
  if (facts.stopped) return rest('manager')
  if (letters === 0 || !facts.begun) return rest('person')
  if (facts.booked) return rest('time')
  if (state === 'dormant') return facts.news ? { kind: 'wake' } : rest('person')
  const mayGoOn = ended === null || ended === 'done' || ended === 'halted'
  return state === 'exited' || !mayGoOn ? rest('person') : { kind: 'write' }
}

// When it goes on by itself

export interface StopFacts {
  ended: HowEnded
  /** When the usage limit resets that it met; null when nobody knows. */
  reset: number | null
  /** The latest reset after which it was sent back to work. */
  tried: number
  /** In a row, with this one. */
  failures: number
  now: number
}

/** Null: that is left to people. */
export function goesOnAt({ ended, reset, tried, failures, now }: StopFacts): number | null {
  if (ended === 'limit' && reset !== null) {
    // The same refusal again: the next try would end the same way.
    const isLeft = reset <= tried || now - reset > FORGOTTEN_MS
    return isLeft ? null : Math.max(reset, now) + MINUTE_MS
  }
  if (ended !== 'lost' || failures > MOST_RETRIES) return null
  return now + Math.min(2 ** (failures - 1) * MINUTE_MS, LONGEST_PAUSE_MS)
}

// What its work came to

/** "cutOff": the application ended before. "gone": its process did. */
export type WorkEnded = HowEnded | 'cutOff' | 'gone'

export interface WorkFacts {
  /** A turn, a start, or a question that it asks. */
  busy: boolean
  /** Its manager is done with it: it goes to the trash, or once it has committed what it had left. */
  leaves: SessionRecord['leaves'] | null
  /** It was to go, and has still left something. */
  isKept: boolean
  /** What its work came to, until somebody has dealt with that. */
  ended: WorkEnded | null
  /** Somebody leads the team. */
  led: boolean
  /** The person stopped it, and its manager hasn't decided since. */
  stopped: boolean
  /** It goes on by itself after a while. */
  booked: boolean
  /** For how many minutes something has run beside the work; null when that says nothing about it. */
  besides: number | null
  /** Who moves the letters that wait for it. */
  inbox: Mover
  /** How far its assignment is; null without one. */
  phase: MemberPhase | null
  /** It wrote to its manager with `vantrel report`. "policy": what only the person may decide. */
  wrote: 'report' | 'policy' | null
  /** Its manager has read that, and ended its turn. */
  isLeft: boolean
  /** The person wrote to it. */
  spoken: boolean
}

export type WorkNews =
  'limit' | 'failed' | 'interrupted' | 'exited' | 'answered' | 'aside' | 'noReport'

export type WorkStep =
  | Rest
  | { kind: 'remove' }
  /** At its pull request. */
  | { kind: 'look' }
  /** What it said of the spec goes to its manager. */
  | { kind: 'settle' }
  | { kind: 'tell'; news: WorkNews | 'cutOff' }
  /** Whoever waits for it knows. */
  | { kind: 'close' }

export function afterWork(facts: WorkFacts): WorkStep {
  const { ended, phase, wrote, besides, inbox } = facts
  const tell = (news: WorkNews | 'cutOff'): WorkStep => ({ kind: 'tell', news })
  if (facts.busy) return rest('itself')
  const hasCommitted = facts.leaves === 'committed' && ended === 'done'
  if ((facts.leaves === 'atRest' || hasCommitted) && !facts.isKept) return { kind: 'remove' }
  if (ended === null) return rest(inbox)
  if (!facts.led) return rest('person')
  if (ended === 'halted') return { kind: 'close' }
  if (ended === 'limit') return tell('limit')
  if (ended === 'stopped') return tell('interrupted')
  if (ended === 'gone') return tell('exited')
  if (ended === 'lost' && facts.booked) return rest('time')
  if (ended === 'lost' || ended === 'failed') return tell('failed')
  if (ended === 'cutOff') {
    return phase === 'ci' || phase === 'reviewing' ? { kind: 'look' } : tell('cutOff')
  }

  if (facts.stopped) return tell('answered')
  const isCarried = phase !== null && phase !== 'approval'
  const isHeld = besides !== null && besides < HELD_MINUTES
  if (wrote && !isCarried) return { kind: 'close' }
  if (phase === 'grilling') return isHeld && !wrote ? rest('itself') : { kind: 'settle' }
  // More of its work is on the way to it.
  if (isCarried && inbox !== null) return rest(inbox)
  if (wrote === 'policy' || (wrote && !facts.isLeft)) return rest('manager')
  if (isHeld) return rest('itself')
  return isCarried ? { kind: 'look' } : tell(facts.spoken ? 'aside' : 'noReport')
}
