import { t } from '../../shared/i18n'
import type { TeamLetter } from '../../shared/session/events'
import { isSameLetter } from '../../shared/session/open-turn'
import type { SessionRuntime } from '../session/runtime'
import { letterFrom } from './letter-from'
import type { TeamMates } from './mates'
import type { PersonTalk } from './person-talk'
import type { TeamPrefaces } from './prefaces'

export type Delivery =
  { ok: true; held: boolean } | { ok: false; reason: 'gone' | 'handingOff' | 'pending' }

interface DeliverOptions {
  /** Holds them although they could be written now. */
  hold?: boolean
  /**
   * Nobody reads a refusal: letters that the application writes itself wait for the end of a
   * handover, and then go to whoever leads the team.
   */
  lasting?: boolean
}

/** What most books need of the letters. */
export type Letters = Pick<LetterBook, 'deliver' | 'release'>

interface LettersDeps {
  mates: TeamMates
  /** Publishes what changed on its card. */
  refresh(session: SessionRuntime): void
  isRunning(session: SessionRuntime): boolean
  /** False: they can't be written now, and nothing is recorded of them. */
  sendLetters(
    sessionId: string,
    letters: TeamLetter[],
    options: { preface?: string; left?: TeamLetter[] },
  ): boolean
  resume(sessionId: string): Promise<unknown>
  /** Calls back when the setup of the session's worktree is over; at once when none runs. */
  afterSetup(sessionId: string, then: () => void): void
  prefaces: Pick<TeamPrefaces, 'contractFor' | 'forLetters'>
  talk: Pick<PersonTalk, 'holds' | 'isStopped' | 'noteHeld' | 'noteLetters'>
}

/**
 * Letters between sessions. What can't be written now lies in the receiver's inbox, which its history
 * keeps: it outlives the application.
 */
export class LetterBook {
  /** Sessions that are being woken for a letter. */
  private readonly waking = new Set<SessionRuntime>()
  /** Sessions with letters that wait for the person. */
  private readonly heldBack = new Set<SessionRuntime>()
  private looking = false
  /** Start-up starts no process, whatever arrives meanwhile. */
  private mayWake = false

  constructor(private readonly deps: LettersDeps) {}

  /** The start of the application is over. */
  open(): void {
    this.mayWake = true
  }

  /** The contract of a member goes in front of its first ones by itself. */
  deliver(
    target: SessionRuntime,
    letters: TeamLetter[],
    { hold = false, lasting = false }: DeliverOptions = {},
  ): Delivery {
    const refusal = refusalOf(target)
    if (refusal !== null && (refusal === 'gone' || !lasting)) return { ok: false, reason: refusal }
    const { talk } = this.deps
    const waits = hold || letters.some(letter => talk.holds(target, letter))
    const free = !waits && this.dueFor(target).length === 0 && this.canTake(target)
    if (free && this.write(target, letters)) return { ok: true, held: false }
    this.hold(target, letters)
    return { ok: true, held: true }
  }

  /** Its process is there. A new worktree may have to be set up first. */
  noteStarted(target: SessionRuntime): void {
    if (target.snapshot.teamInbox.length === 0) return
    this.deps.afterSetup(target.record.id, () => this.release(target))
  }

  /** Hands over what is held for the session, if it can take letters now. */
  release(target: SessionRuntime): void {
    const due = this.dueFor(target)
    if (due.length === 0 || !this.canTake(target)) return
    const left = target.snapshot.teamInbox.filter(letter => !due.includes(letter))
    this.write(target, due, left)
  }

  /** What waited for the person may have become free without a word from them. */
  lookAgain(): void {
    if (this.looking) return
    this.looking = true
    queueMicrotask(() => {
      this.looking = false
      for (const target of [...this.heldBack]) {
        const isDue = this.dueFor(target).length === target.snapshot.teamInbox.length
        if (isDue) this.heldBack.delete(target)
        this.release(target)
        void this.wake(target)
      }
    })
  }

  /** After a handover, which may have changed who leads the team, or after it came to nothing. */
  resumeAfterHandover(target: SessionRuntime): void {
    if (target.snapshot.teamInbox.length === 0) return
    this.release(target)
    void this.wake(target)
  }

  /** Whoever takes the team over gets what still lies in the inbox of the one who led it. */
  move(from: SessionRuntime, to: SessionRuntime): void {
    const { teamInbox } = from.snapshot
    if (teamInbox.length === 0) return
    to.keepLetters(teamInbox)
    from.recordEvent({ kind: 'team_delivered' })
  }

  /** Its team is being closed: coming back from the trash, the session must not find them. */
  drop(target: SessionRuntime): void {
    if (target.snapshot.teamInbox.length > 0) target.recordEvent({ kind: 'team_delivered' })
  }

  isWaking(session: SessionRuntime): boolean {
    return this.waking.has(session)
  }

  /** What the inbox holds, without the letters that wait for the person. */
  private dueFor(target: SessionRuntime): TeamLetter[] {
    return target.snapshot.teamInbox.filter(letter => !this.deps.talk.holds(target, letter))
  }

  private canTake(target: SessionRuntime): boolean {
    const { card, snapshot } = target
    const rests = card.state === 'waiting_input' || card.state === 'background'
    if (!rests || refusalOf(target) !== null || card.settingUp) return false
    // What the person wrote goes first: letters may come at the end of every turn.
    if (card.goingCount > 0) return false
    // Who has just taken a team over first reads what it leads.
    if (this.deps.mates.isManager(target) && snapshot.firstRequest === null) return false
    return this.deps.isRunning(target)
  }

  private write(target: SessionRuntime, letters: TeamLetter[], left?: TeamLetter[]): boolean {
    const { prefaces, sendLetters, talk } = this.deps
    // A first assignment that no process read comes once more, and the contract went with it.
    const isFirst = letters.some(
      ({ role, text }) => role === 'assignment' && text === (target.assignment ?? text),
    )
    const preface =
      (isFirst ? prefaces.contractFor(target) : prefaces.forLetters(target)) ?? undefined
    if (!sendLetters(target.record.id, letters, { preface, left })) return false
    talk.noteLetters(target, letters)
    // Its process may have been replaced before they were on the disk, and they lie in the inbox again.
    void target.said().then(() => this.release(target))
    return true
  }

  private hold(target: SessionRuntime, letters: TeamLetter[]): void {
    const { refresh, afterSetup, talk } = this.deps
    target.keepLetters(letters)
    talk.noteHeld(target, letters)
    if (letters.some(letter => talk.holds(target, letter))) this.heldBack.add(target)
    // No turn ends there that would hand them over.
    if (target.card.settingUp) afterSetup(target.record.id, () => this.release(target))
    void this.wake(target)
    refresh(target)
  }

  private async wake(target: SessionRuntime): Promise<void> {
    const { mates, resume } = this.deps
    if (this.dueFor(target).length === 0) return
    const { card, record } = target
    const inTeam = mates.isManager(target) || mates.managerOf(target) !== null
    if (!this.mayWake || !inTeam || card.state !== 'dormant' || this.waking.has(target)) return
    this.waking.add(target)
    await resume(record.id)
    this.waking.delete(target)
    // `card.state` has changed meanwhile, unless the start failed.
    const sleeps = record.state === 'dormant' && !target.starting && !target.disposed
    if (!sleeps) return
    const text = t.prompt.team.stall({ kind: 'wakeFailed', reason: card.statusLine })
    tellManager({ mates, letters: this }, target, 'status', text)
  }
}

/** What the application itself has to say of a member. False when there is nobody to tell. */
export function tellManager(
  { mates, letters }: { mates: TeamMates; letters: Pick<Letters, 'deliver'> },
  member: SessionRuntime,
  role: TeamLetter['role'],
  text: string,
): boolean {
  const manager = mates.managerOf(member)
  if (!manager) return false
  return letters.deliver(manager, [letterFrom(member, role, text)], { lasting: true }).ok
}

/**
 * For news of a restart: a start that was killed may have told them already, and have noted that nowhere
 * else.
 */
export function isUnread({ snapshot }: SessionRuntime, letter: TeamLetter): boolean {
  return snapshot.teamInbox.some(held => isSameLetter(held, letter))
}

/** Why a session can take no letters, also none to be held; null when it can. */
export function refusalOf({
  card,
  disposed,
}: SessionRuntime): Exclude<Delivery, { ok: true }>['reason'] | null {
  if (disposed) return 'gone'
  if (card.handingOff) return 'handingOff'
  return card.state === 'pending' ? 'pending' : null
}
