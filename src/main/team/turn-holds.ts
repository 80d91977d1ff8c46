import { isBurning } from '../../shared/session/card-rules'
import type { TeamLetter } from '../../shared/session/events'
import type { TurnEnd } from '../../shared/session/turn-end'
import type { DesktopNotice } from '../../shared/shell/notification'
import type { SessionRuntime } from '../session/runtime'
import type { Hold } from '../session/transitions'
import type { TurnHolder } from '../session/turn-book'
import type { TeamMates, TeamNews } from './ports'

interface HoldsDeps {
  mates: TeamMates
  publish(): void
  resumeAtOf: TeamNews['resumeAtOf']
  isWaking(session: SessionRuntime): boolean
  notify(notice: DesktopNotice): void
  /** The notice of its last reply may still wait for something else than the team. */
  tellReply(manager: SessionRuntime): void
}

/** What a manager owes the person. */
interface Talk {
  /**
   * The person wrote to it. Words that came in the middle of a turn may get a turn of their own, so two
   * ends may answer them.
   */
  answers: number
  /** It was handed a question that only the person may answer. */
  policy: boolean
}

/** Between a report's being due and its being written, a member may look idle for a moment. */
const GRACE_MS = 2_000

/**
 * A team calls the person once, when its work is done: turns that only pass work on are held back. No
 * turn may end a hold, so each publication of the cards looks whether the team still works.
 */
export class TurnHolds implements TurnHolder {
  /** Managers that wait for their members, with the notice of the turn that was held back. */
  private readonly held = new Map<SessionRuntime, DesktopNotice | null>()
  /** Members whose turn went to their manager. */
  private readonly handedIn = new Set<SessionRuntime>()
  private readonly talks = new Map<string, Talk>()
  private grace: NodeJS.Timeout | null = null

  constructor(private readonly deps: HoldsDeps) {}

  dispose(): void {
    if (this.grace) clearTimeout(this.grace)
  }

  /** Before the person's words are written: afterwards every session runs. */
  beforeWords(manager: SessionRuntime): void {
    const answers = manager.record.state === 'running' ? 2 : 1
    this.talks.set(manager.record.id, { answers, policy: false })
  }

  /** Also when they wrote on another device. */
  noteWords({ record }: SessionRuntime): void {
    const answers = Math.max(1, this.talks.get(record.id)?.answers ?? 0)
    this.talks.set(record.id, { answers, policy: false })
  }

  /** They opened the session's next turn. */
  noteLetters(manager: SessionRuntime, letters: TeamLetter[]): void {
    const { id } = manager.record
    if (this.talks.has(id)) this.deps.tellReply(manager)
    const policy = letters.some(({ role }) => role === 'policy')
    const asks = policy || (this.talks.get(id)?.policy ?? false)
    if (asks) this.talks.set(id, { answers: 0, policy: true })
    else this.talks.delete(id)
  }

  /** The team has another manager, who still owes the person what this one did. */
  move(from: SessionRuntime, to: SessionRuntime): void {
    const talk = this.talks.get(from.record.id)
    if (talk) this.talks.set(to.record.id, talk)
    this.forget(from)
  }

  forget(session: SessionRuntime): void {
    this.clear(session)
    this.talks.delete(session.record.id)
  }

  onTurnStarted(session: SessionRuntime): void {
    this.clear(session)
  }

  holdTurn(session: SessionRuntime, turn: TurnEnd): Hold | null {
    const { mates } = this.deps
    if (mates.isManager(session)) return this.holdManager(session, turn)
    if (turn.empty) return null
    this.clear(session)
    if (!turn.normal || mates.managerOf(session) === null) return null
    session.card.teamHold = 'member'
    this.handedIn.add(session)
    // The manager speaks for it.
    return notice => {
      if (notice.sound !== 'done') this.show(session, notice)
    }
  }

  private holdManager(session: SessionRuntime, turn: TurnEnd): Hold | null {
    const { id } = session.record
    const talk = this.talks.get(id)
    this.clear(session)
    if (!turn.empty) {
      this.letMembersGo(session)
      if (talk) this.talks.set(id, { ...talk, answers: talk.answers - 1 })
    }
    if (talk?.policy) return null
    const letters = session.snapshot.teamInbox.length > 0
    // Letters are handed over after a normal turn only: after another one they wait for the person.
    const goesOn = turn.normal ? letters || this.works(session) : !letters && this.works(session)
    if (turn.asked || !goesOn) return null
    session.card.teamHold = 'manager'
    this.held.set(session, null)
    const answered = (talk?.answers ?? 0) > 0
    return notice => {
      if (notice.sound !== 'done') this.show(session, notice)
      else if (answered) this.deps.notify(notice)
      else this.held.set(session, notice)
    }
  }

  /** After each publication of the cards. */
  look(): void {
    if (this.grace || this.over().length === 0) return
    this.grace = setTimeout(() => {
      this.grace = null
      const over = this.over()
      const kept = over.map(session => this.held.get(session))
      for (const session of over) this.clear(session)
      if (over.length > 0) this.deps.publish()
      for (const notice of kept) if (notice) this.deps.notify(notice)
    }, GRACE_MS)
  }

  /** Held sessions of teams in which nothing goes on any more. */
  private over(): SessionRuntime[] {
    const { mates } = this.deps
    return [...this.held.keys(), ...this.handedIn].filter(session => {
      const manager = mates.isManager(session) ? session : mates.managerOf(session)
      return manager === null || !(this.isActive(manager) || this.works(manager))
    })
  }

  private isActive(manager: SessionRuntime): boolean {
    const { card, starting } = manager
    const asks = card.state === 'waiting_permission'
    return isBurning(card) || asks || starting || this.deps.isWaking(manager)
  }

  private works(manager: SessionRuntime): boolean {
    const { groupId } = manager.record
    if (groupId === null || !this.deps.mates.isManager(manager)) return false
    return this.deps.mates.membersOf(groupId).some(member => this.isBusy(member))
  }

  /** Something goes on that ends in a letter to the manager. */
  private isBusy(member: SessionRuntime): boolean {
    const { card, starting, record } = member
    const { isWaking, resumeAtOf } = this.deps
    if (isBurning(card) || card.settingUp || card.routing || card.carrying) return true
    return starting || isWaking(member) || resumeAtOf(record.id) !== null
  }

  /** The manager has closed a turn: what it had read of its members is dealt with. */
  private letMembersGo(manager: SessionRuntime): void {
    const unread = new Set(manager.snapshot.teamInbox.map(({ from }) => from))
    for (const member of [...this.handedIn]) {
      const isTheirs = member.record.groupId === manager.record.groupId
      if (!isTheirs || unread.has(member.record.id) || this.isBusy(member)) continue
      this.clear(member)
    }
  }

  private show(session: SessionRuntime, notice: DesktopNotice): void {
    this.clear(session)
    this.deps.notify(notice)
    this.deps.publish()
  }

  private clear(session: SessionRuntime): void {
    if (session.card.teamHold) session.card.teamHold = null
    this.held.delete(session)
    this.handedIn.delete(session)
  }
}
