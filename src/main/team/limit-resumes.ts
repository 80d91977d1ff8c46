import { DEFAULT_ACCOUNT_ID } from '../../shared/accounts/accounts'
import type { UsageLimits } from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'
import type { BackgroundTask } from '../../shared/session/events'
import { runningParallel } from '../../shared/session/parallel-tasks'
import type { SessionRecord } from '../../shared/session/record'
import { resetMillis } from '../../shared/session/stop-reason'
import { limitResetAt } from '../../shared/session/usage-limit-text'
import type { SessionRuntime } from '../session/runtime'
import { letterFrom } from './letter-from'
import type { Letters } from './letters'
import { isInTeam, type TeamMates } from './mates'

const MINUTE_MS = 60_000
/** Whoever opens the application so long after a reset decides what is still to go on. */
const FORGOTTEN_MS = 12 * 60 * MINUTE_MS
/** Failures in a row after which it is left to people. */
const MOST_RETRIES = 20
const LONGEST_PAUSE_MS = 30 * MINUTE_MS

interface ResumeDeps {
  usageByAccount(): Record<string, UsageLimits | null>
  letters: Letters
  mates: TeamMates
  publish(): void
  save(record: SessionRecord): Promise<void>
}

interface Booking {
  session: SessionRuntime
  /** Whose limit it is. */
  accountId: string
  /** When the limit resets; null after a failure that passes. */
  reset: number | null
  /** When it is sent on. */
  at: number
  /** What ran beside the session when it stopped. */
  tasks: BackgroundTask[]
  timer: NodeJS.Timeout | null
}

/**
 * Sends sessions of teams back to work once the usage limit that stopped them has reset, or a while
 * after a failure that passes.
 */
export class LimitResumes {
  private readonly bookings = new Map<string, Booking>()
  /** Failures in a row. */
  private readonly failures = new Map<string, number>()
  /** The latest reset after which each session was sent back to work. */
  private readonly resumed = new Map<string, number>()

  constructor(private readonly deps: ResumeDeps) {}

  /**
   * Null when nothing is booked, or when nothing has to wait for it: with another account the session
   * can go on before.
   */
  of(sessionId: string): number | null {
    const booking = this.bookings.get(sessionId)
    if (!booking?.timer || booking.accountId !== accountOf(booking.session)) return null
    return isInTeam(this.deps.mates, booking.session) ? (booking.reset ?? booking.at) : null
  }

  /** The caller publishes. `until`: the reset as `claude` gave it. */
  book(session: SessionRuntime, until: number | null): void {
    const known = this.bookings.get(session.record.id)?.reset ?? null
    this.bookAt(session, this.resetOf(session, until) ?? known)
  }

  private bookAt(session: SessionRuntime, at: number | null): void {
    const { record } = session
    const { id } = record
    const before = this.bookings.get(id)
    this.cancel(id)
    if (record.limitResumeAt !== (at ?? undefined)) {
      record.limitResumeAt = at ?? undefined
      void this.deps.save(record)
    }
    if (at === null || !isInTeam(this.deps.mates, session) || at <= (this.resumed.get(id) ?? 0))
      return
    // A turn without content came between: what ran at the stop is gone from the process by now.
    const earlier = before?.reset === at ? before.tasks : []
    const tasks = [...earlier, ...runningParallel(session.snapshot)]
    this.begin({ ...newBooking(session), reset: at, at: at + MINUTE_MS, tasks })
  }

  /**
   * A failure that passes has ended its turn: it is asked to go on after a minute, and after each further
   * one later. The caller publishes.
   */
  retry(session: SessionRuntime): void {
    const { id } = session.record
    const failures = (this.failures.get(id) ?? 0) + 1
    this.failures.set(id, failures)
    this.cancel(id)
    if (failures > MOST_RETRIES || !isInTeam(this.deps.mates, session)) return
    const pause = Math.min(2 ** (failures - 1) * MINUTE_MS, LONGEST_PAUSE_MS)
    this.begin({ ...newBooking(session), at: Date.now() + pause })
  }

  /** A command has run meanwhile, which needed no model. */
  waitOn({ record }: SessionRuntime): void {
    const booking = this.bookings.get(record.id)
    if (booking && !booking.timer) this.wait(booking)
  }

  /** The way is free again, or somebody doesn't want it to go on. */
  endRetries({ record }: SessionRuntime): void {
    this.failures.delete(record.id)
  }

  private begin(booking: Booking): void {
    this.bookings.set(booking.session.record.id, booking)
    this.wait(booking)
  }

  /** Somebody else sent it back to work. A turn without content books anew. */
  turnStarted({ record }: SessionRuntime): void {
    const booking = this.bookings.get(record.id)
    if (!booking?.timer) return
    clearTimeout(booking.timer)
    booking.timer = null
  }

  /**
   * At the start of the application: books again what the limits of the last run hold. The managers
   * were told when it happened, so it holds too when the reset has passed meanwhile.
   */
  rearm(sessions: SessionRuntime[]): void {
    for (const session of sessions) {
      const { reason } = session.snapshot.stop
      const { limitResumeAt: at } = session.record
      if (reason?.kind !== 'rate_limit' || session.record.stopped) continue
      if (at !== undefined && Date.now() - at > FORGOTTEN_MS) continue
      if (at === undefined) this.book(session, reason.resetsAt)
      else this.bookAt(session, Math.max(at, Date.now()))
    }
    this.deps.publish()
  }

  forget(sessionId: string): void {
    this.failures.delete(sessionId)
    this.cancel(sessionId)
  }

  private cancel(sessionId: string): void {
    clearTimeout(this.bookings.get(sessionId)?.timer ?? undefined)
    this.bookings.delete(sessionId)
  }

  dispose(): void {
    for (const id of this.bookings.keys()) this.forget(id)
  }

  private resetOf(session: SessionRuntime, until: number | null): number | null {
    const now = Date.now()
    if (until !== null && resetMillis(until) > now) return resetMillis(until)
    const usage = this.deps.usageByAccount()[accountOf(session)]
    const resets = (usage?.windows ?? [])
      .filter(({ utilization }) => utilization >= 100)
      .map(({ resetsAt }) => Date.parse(resetsAt ?? ''))
      .filter(reset => reset > now)
    if (resets.length > 0) return Math.max(...resets)
    // Versions of `claude` that report no refusal still say when.
    return limitResetAt(session.snapshot.lastFailure, now)
  }

  /** Timers stand still while the Mac sleeps, so the clock is read every minute. */
  private wait(booking: Booking): void {
    const left = booking.at - Date.now()
    const pause = Math.max(0, Math.min(left, MINUTE_MS))
    booking.timer = setTimeout(() => {
      if (booking.at > Date.now()) this.wait(booking)
      else this.resume(booking)
    }, pause)
  }

  private resume(booking: Booking): void {
    const { session, reset, tasks } = booking
    const { letters, publish } = this.deps
    const { id } = session.record
    this.cancel(id)
    const stopped = reset === null || session.snapshot.stop.reason?.kind === 'rate_limit'
    if (session.disposed || !stopped || !isInTeam(this.deps.mates, session)) return
    const running = new Set(runningParallel(session.snapshot).map(task => task.id))
    const ended = tasks.filter(task => !running.has(task.id)).map(task => task.description)
    const { resume, resumeSettled, retry } = t.prompt.team
    const head = reset === null ? retry : resume
    const text = ended.length > 0 ? `${head}\n${resumeSettled(ended)}` : head
    const letter = letterFrom(session, reset === null ? 'retry' : 'resume', text)
    const sent = letters.deliver(session, [letter], { anew: true })
    if (sent.ok) {
      if (reset !== null) this.resumed.set(id, reset)
    } else if (sent.reason === 'handingOff') {
      // It may come to nothing, and then the session goes on itself.
      this.bookings.set(id, booking)
      booking.timer = setTimeout(() => this.resume(booking), MINUTE_MS)
    }
    publish()
  }
}

function newBooking(session: SessionRuntime): Booking {
  const tasks = runningParallel(session.snapshot)
  return { session, accountId: accountOf(session), reset: null, at: 0, tasks, timer: null }
}

function accountOf({ record }: SessionRuntime): string {
  return record.accountId ?? DEFAULT_ACCOUNT_ID
}
