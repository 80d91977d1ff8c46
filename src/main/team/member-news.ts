import { DEFAULT_ACCOUNT_ID } from '../../shared/accounts/accounts'
import { fmtClock } from '../../shared/accounts/usage'
import { t } from '../../shared/i18n'
import { hasAgentTask } from '../../shared/session/activity'
import { isFarOff } from '../../shared/session/card-rules'
import { latestPendingReset } from '../../shared/session/stop-reason'
import type { TurnEnd } from '../../shared/session/turn-end'
import type { SettledCi } from '../../shared/shell/notification'
import type { SessionRuntime } from '../session/runtime'
import { afterAwakeMinutes } from './awake'
import { labelOf } from './letter-from'
import { type Letters, tellManager } from './letters'
import type { LimitResumes } from './limit-resumes'
import type { TeamMates } from './mates'
import type { MemberRunBook } from './run/member-run-book'
import type { MemberTurns } from './run/member-turns'
import { SILENT_MINUTES } from './silence-watch'
import type { TurnMarks } from './turn-marks'

const HELD_MINUTES = 30
const GATHER_MS = 10_000
const REPLY_CHARS = 400

type MemberStall =
  | { kind: 'noReport'; lastReply: string; background: boolean }
  | { kind: 'interrupted' }
  | { kind: 'backgroundHeld'; lastReply: string; minutes: number }
  | { kind: 'apiError' }
  | { kind: 'exited' }
  | { kind: 'question'; question: string }
  | { kind: 'answered'; lastReply: string; checks: string | null }

interface NewsDeps {
  mates: TeamMates
  marks: TurnMarks
  letters: Letters
  runs: Pick<MemberRunBook, 'phaseOf'> & { turns: Pick<MemberTurns, 'turnEnded'> }
  resumes: Pick<LimitResumes, 'of'>
  /** Who approved the member's pull request, in a line; null when nobody can tell. */
  approvalsOf(member: SessionRuntime, pr: number): Promise<string | null>
  /** Since its assignment it has pushed all that it has. False when nobody can tell. */
  isHandedIn(member: SessionRuntime): Promise<boolean>
  /** What the checks of its pull request say now, in a line; null without any. */
  checksOf(member: SessionRuntime): Promise<string | null>
}

/** A usage limit that one account has met within one team. */
interface Wall {
  /** Members that stopped, and that their manager isn't told of yet. */
  gathered: SessionRuntime[]
  told: Set<string>
  until: number | null
  timer: NodeJS.Timeout | null
}

/** Tells a manager how its members stopped, when no report does. */
export class MemberNews {
  /** Members that ended a turn with work in the background, until they go on. */
  private readonly held = new Map<string, () => void>()
  private readonly walls = new Map<string, Wall>()
  private readonly checks = new Map<string, string>()
  /** Turns that ended while nobody led the team. */
  private readonly untold = new Map<SessionRuntime, TurnEnd>()

  constructor(private readonly deps: NewsDeps) {}

  turnStarted(session: SessionRuntime): void {
    this.stopWaiting(session.record.id)
    this.untold.delete(session)
  }

  /** After each publication of the cards: the team may have a manager again. */
  look(): void {
    for (const [member, turn] of this.untold) {
      if (!member.disposed && this.deps.mates.managerOf(member) === null) continue
      this.untold.delete(member)
      if (!member.disposed) this.turnEnded(member, turn)
    }
  }

  /**
   * A member's turn that had content, and that asks nobody. Its run is asked here first: work in the
   * background may go on for half an hour before the end counts.
   */
  turnEnded(member: SessionRuntime, turn: TurnEnd): void {
    const { marks, mates, resumes, runs } = this.deps
    const { id } = member.record
    const stop = member.snapshot.stop.reason
    if (mates.managerOf(member) === null) {
      this.untold.set(member, turn)
      return
    }
    if (turn.normal) for (const wall of this.walls.values()) wall.told.delete(id)
    if (stop?.kind === 'rate_limit') this.gather(member)
    // It is asked to go on: only the last failure is news.
    else if (!turn.normal && resumes.of(id) !== null) return
    else if (stop?.kind === 'api_error') this.noteStall(member, { kind: 'apiError' })
    else if (turn.event.subtype === 'error_during_execution') {
      const kind = turn.event.unasked ? 'apiError' : 'interrupted'
      if (!marks.stopped.has(id)) this.noteStall(member, { kind })
    } else if (member.record.stopped) void this.tellAnswer(member)
    else if (!turn.background) this.cameToRest(member, turn)
    else if (!marks.reported.has(id) || runs.phaseOf(id) !== null) {
      const comeToRest = () => this.cameToRest(member, turn)
      const end = afterAwakeMinutes(HELD_MINUTES, comeToRest)
      this.held.set(id, end)
      if (runs.phaseOf(id) !== 'working' || hasAgentTask(member.backgroundTaskCards())) return
      // A server that it left running says nothing about its work.
      void this.deps.isHandedIn(member).then(isHandedIn => {
        if (isHandedIn && this.held.get(id) === end) comeToRest()
      })
    }
  }

  noteStall(member: SessionRuntime, stall: MemberStall): void {
    this.tell(member, 'status', t.prompt.team.stall(stall))
  }

  /** The person had stopped it, and has written to it since. What follows is the manager's to decide. */
  private async tellAnswer(member: SessionRuntime): Promise<void> {
    const lastReply = member.snapshot.lastAssistantText.slice(0, REPLY_CHARS)
    const checks = await this.deps.checksOf(member)
    this.noteStall(member, { kind: 'answered', lastReply, checks })
  }

  noteSilent(member: SessionRuntime): void {
    this.tell(member, 'status', t.prompt.team.silent(SILENT_MINUTES))
  }

  async noteCi(
    member: SessionRuntime,
    { pr, verdict, failed }: SettledCi,
    sawPending: boolean,
  ): Promise<void> {
    const { id } = member.record
    const checks = `${pr} ${verdict}`
    if (!this.managerOf(member) || (!sawPending && this.checks.get(id) === checks)) return
    this.checks.set(id, checks)
    const approvals = await this.deps.approvalsOf(member, pr)
    const text = t.prompt.team.ciSettled(pr, verdict === 'green', failed)
    this.tell(member, 'ci', approvals === null ? text : `${text}\n${approvals}`)
  }

  /** Between two members: a manager sees for itself what it changed. */
  noteConflict(finder: SessionRuntime, other: SessionRuntime, files: string[]): void {
    const manager = this.managerOf(finder)
    if (manager === null || manager !== this.managerOf(other)) return
    this.tell(finder, 'overlap', t.prompt.team.overlap(labelOf(other), files.join(', ')))
  }

  /** Only sessions that are still there, and that nobody waits to see gone, have news. */
  private tell(
    member: SessionRuntime,
    role: 'status' | 'ci' | 'overlap' | 'human',
    text: string,
  ): void {
    if (this.managerOf(member)) tellManager(this.deps, member, role, text)
  }

  forget(sessionId: string): void {
    this.stopWaiting(sessionId)
    this.checks.delete(sessionId)
    for (const wall of this.walls.values()) wall.told.delete(sessionId)
  }

  dispose(): void {
    for (const id of this.held.keys()) this.stopWaiting(id)
    for (const { timer } of this.walls.values()) clearTimeout(timer ?? undefined)
  }

  private managerOf(member: SessionRuntime): SessionRuntime | null {
    const { mates, marks } = this.deps
    const isLeaving = member.disposed || marks.leaving.has(member.record.id)
    return isLeaving ? null : mates.managerOf(member)
  }

  private stopWaiting(memberId: string): void {
    this.held.get(memberId)?.()
    this.held.delete(memberId)
  }

  /** Its turn is over, and so is what ran beside it, or that has run for too long. */
  private cameToRest(member: SessionRuntime, turn: TurnEnd): void {
    const { marks, runs } = this.deps
    const { record, snapshot } = member
    this.stopWaiting(record.id)
    if (!this.managerOf(member)) return
    const reported = marks.reported.has(record.id)
    const isCarried =
      turn.normal && runs.turns.turnEnded(member, reported, marks.policy.has(record.id))
    if (isCarried || reported) return
    const lastReply = snapshot.lastAssistantText.slice(0, REPLY_CHARS)
    // What the two talk about concerns no assignment.
    if (turn.normal && marks.spoken.has(record.id)) {
      this.tell(member, 'human', t.prompt.team.answeredHuman(lastReply))
      return
    }
    const { background } = turn
    this.noteStall(
      member,
      background && record.state === 'background'
        ? { kind: 'backgroundHeld', lastReply, minutes: HELD_MINUTES }
        : { kind: 'noReport', lastReply, background },
    )
  }

  /** An account's limit stops all its sessions at once: the manager reads of them in one letter. */
  private gather(member: SessionRuntime): void {
    const { groupId, accountId, id } = member.record
    const key = `${groupId}\n${accountId ?? DEFAULT_ACCOUNT_ID}`
    const wall = this.walls.get(key) ?? { gathered: [], told: new Set(), until: null, timer: null }
    this.walls.set(key, wall)
    if (wall.until !== null && wall.until <= Date.now()) wall.told.clear()
    if (wall.told.has(id) || wall.gathered.includes(member)) return
    wall.gathered.push(member)
    wall.timer ??= setTimeout(() => this.tellLimit(wall), GATHER_MS)
  }

  private tellLimit(wall: Wall): void {
    const { resumes } = this.deps
    const members = wall.gathered.filter(member => this.managerOf(member))
    wall.gathered = []
    wall.timer = null
    const [first] = members
    if (!first) return
    const booked = members.map(({ record }) => resumes.of(record.id))
    const stops = members.flatMap(({ snapshot }) => snapshot.stop.reason ?? [])
    const resets = [latestPendingReset(stops, Date.now()), ...booked].filter(at => at !== null)
    wall.until = resets.length > 0 ? Math.max(...resets) : null
    for (const { record } of members) wall.told.add(record.id)
    const until = wall.until === null ? null : fmtClock(wall.until)
    const ifAwake = wall.until !== null && isFarOff(wall.until, Date.now())
    const isBooked = !booked.includes(null)
    const text = t.prompt.team.rateLimit(members.map(labelOf), until, isBooked, ifAwake)
    this.tell(first, 'status', text)
  }
}
