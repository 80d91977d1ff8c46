import type { TurnEnd } from '../../shared/session/turn-end'
import type { SettledCi } from '../../shared/shell/notification'
import type { CommandReply } from '../../shared/team/command-reply'
import type { TeamEnv } from '../driver/types'
import type { SessionRuntime } from '../session/runtime'
import type { Hold } from '../session/transitions'
import type { TurnHolder, TurnListener } from '../session/turn-book'
import type { TeamCommands } from './commands'
import type { LetterBook } from './letters'
import type { MemberStall, TeamMates, TeamNews, TurnMarks } from './ports'
import type { CommandRequest } from './server'
import type { TurnHolds } from './turn-holds'

interface TeamBookDeps {
  mates: TeamMates
  marks: TurnMarks
  letters: LetterBook
  holds: TurnHolds
  news: TeamNews
  command: Pick<TeamCommands, 'handle' | 'envFor'>
  /** Moves the session to the trash. */
  remove(sessionId: string): unknown
}

/** What a team does around the turns and processes of its sessions. */
export class TeamBook implements TurnHolder, TurnListener {
  constructor(private readonly deps: TeamBookDeps) {}

  /** Answers a call of the `vantrel` command. Never rejects. */
  handle(request: CommandRequest): Promise<CommandReply> {
    return this.deps.command.handle(request)
  }

  envFor(session: SessionRuntime): TeamEnv {
    return this.deps.command.envFor(session)
  }

  onTurnStarted(session: SessionRuntime): void {
    const { marks, holds, news } = this.deps
    marks.reported.delete(session.record.id)
    marks.stopped.delete(session.record.id)
    holds.onTurnStarted(session)
    news.turnStarted(session)
  }

  holdTurn(session: SessionRuntime, turn: TurnEnd): Hold | null {
    const stop = session.snapshot.stop.reason
    // First: a booked resume keeps the team at work.
    if (stop?.kind === 'rate_limit' && !turn.asked) this.deps.news.noteLimit(session, stop.resetsAt)
    return this.deps.holds.holdTurn(session, turn)
  }

  onTurnEnded(session: SessionRuntime, turn: TurnEnd): void {
    const { marks, letters, mates, news, remove } = this.deps
    const { id } = session.record
    if (turn.normal && marks.leaving.delete(id)) {
      remove(id)
      return
    }
    if (turn.normal || marks.stopped.has(id)) letters.release(session)
    // Stopped before the model had said anything, its work stands still like any other.
    const isNews = !turn.empty || turn.event.isError
    if (!isNews || turn.asked || mates.managerOf(session) === null) return
    news.turnEnded(session, turn)
  }

  noteMemberStall(member: SessionRuntime, stall: MemberStall): void {
    this.deps.news.noteStall(member, stall)
  }

  noteMemberCi(member: SessionRuntime, settled: SettledCi, sawPending: boolean): void {
    this.deps.news.noteCi(member, settled, sawPending)
  }
}
