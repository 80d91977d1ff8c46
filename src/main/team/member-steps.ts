import { t } from '../../shared/i18n'
import { hasAgentTask } from '../../shared/session/activity'
import { shortId } from '../../shared/session/heading'
import type { TurnEnd } from '../../shared/session/turn-end'
import { isBusy } from '../session/at-rest'
import type { SessionRuntime } from '../session/runtime'
import { type Letters, tellManager } from './letters'
import type { TeamMates } from './mates'
import type { MemberNews } from './member-news'
import type { MemberWork } from './member-work'
import type { MemberRunBook } from './run/member-run-book'
import type { MemberTurns } from './run/member-turns'

interface StepsDeps {
  mates: TeamMates
  work: MemberWork
  letters: Letters
  runs: Pick<MemberRunBook, 'phaseOf'> & { turns: Pick<MemberTurns, 'takeEnd'> }
  news: Pick<MemberNews, 'noteNormalTurn' | 'tellEnd'>
  sessions(): SessionRuntime[]
  /** Since its assignment it has pushed all that it has. False when nobody can tell. */
  isHandedIn(member: SessionRuntime): Promise<boolean>
  /** Moves the session to the trash. */
  remove(sessionId: string): unknown
  /** What the trash doesn't keep; null when nobody can tell. */
  uncommittedFiles(sessionId: string): Promise<number | null>
}

/** Does what comes next for each member, whenever somebody asks. */
export class MemberSteps {
  /** Members whose removal is under way. */
  private readonly going = new Set<SessionRuntime>()
  private isOpen = false

  constructor(private readonly deps: StepsDeps) {}

  /** The start of the application is over. */
  open(): void {
    this.isOpen = true
    this.look()
  }

  turnEnded(member: SessionRuntime, turn: TurnEnd): void {
    const { isHandedIn, news, runs, work } = this.deps
    if (turn.normal) news.noteNormalTurn(member)
    work.turnEnded(member, turn)
    this.act(member)
    const end = work.endOf(member)
    const hasAgents = hasAgentTask(member.backgroundTaskCards())
    if (!end || !turn.background || hasAgents || runs.phaseOf(member.record.id) !== 'working')
      return
    // A server that it left running says nothing about its work.
    void isHandedIn(member).then(isIn => {
      end.isHandedIn = isIn
      this.act(member)
    })
  }

  /** Its work stands still, and no turn has ended that would say so. */
  noteEnd(member: SessionRuntime, how: 'stopped' | 'gone'): void {
    const { mates, runs, work } = this.deps
    if (mates.managerOf(member) === null && runs.phaseOf(member.record.id) === null) return
    // What it had come to before its process died still counts.
    const isDone = how === 'gone' && work.endOf(member)?.how === 'done'
    if (!isDone || member.openTurn.begun) work.end(member, how)
    this.act(member)
  }

  /** After each publication of the cards, and every minute. */
  look(): void {
    const { sessions, work } = this.deps
    const leaving = sessions().filter(({ record }) => record.leaves)
    for (const member of new Set([...work.waiting(), ...leaving])) this.act(member)
  }

  private act(member: SessionRuntime): void {
    const { news, runs, work } = this.deps
    if (member.disposed) work.close(member)
    if (member.disposed || this.going.has(member)) return
    const next = work.next(member)
    if (next.kind === 'remove') {
      if (this.isOpen) void this.remove(member)
      return
    }
    const end = work.endOf(member)
    if (!end) return
    if (next.kind !== 'rest') work.close(member)
    if (next.kind === 'tell' && next.news !== 'cutOff') news.tellEnd(member, next.news, end)
    else runs.turns.takeEnd(member, next, end)
  }

  /** What it hasn't committed would be lost. */
  private async remove(member: SessionRuntime): Promise<void> {
    const { remove, uncommittedFiles, work } = this.deps
    const { record, completedTurns } = member
    this.going.add(member)
    const files = await uncommittedFiles(record.id).catch(() => null)
    this.going.delete(member)
    const isSame = member.completedTurns === completedTurns && !isBusy(member)
    // Somebody may have found more for it to do.
    const leaves = !member.disposed && isSame && record.leaves !== undefined
    if (leaves && files === 0) {
      work.leave(member, null)
      remove(record.id)
      return
    }
    if (leaves) {
      work.leave(member, 'committed')
      const end = work.endOf(member)
      if (end) end.isKept = true
      tellManager(this.deps, member, 'status', t.prompt.team.removeWaits(shortId(record.id), files))
    }
    this.act(member)
  }
}
