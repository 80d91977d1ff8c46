import { inEveryLocale } from '../../shared/i18n'
import type { SessionEvent } from '../../shared/session/events'
import { sessionHeading } from '../../shared/session/heading'
import type { LedgerRow } from '../../shared/team/ledger'
import type { TeamLedgerEntry } from '../../shared/team/ledger-entry'
import type { LedgerMember } from '../../shared/team/ledger-rows'
import type { RebuildHead } from '../../shared/team/rebuild'
import type { GroupBook } from '../groups/group-book'
import type { SessionRegistry } from '../session/registry'
import { headingOf, type SessionRuntime } from '../session/runtime'
import type { TurnStarter } from '../session/turn-book'
import { ledgerMember } from './ledger-member'
import type { LetterBook } from './letters'
import { endLostAssignments } from './lost-assignments'
import type { ManagerSeat } from './manager-seat'
import type {
  AfterInHub,
  LedgerInHub,
  NewsInHub,
  PrWatchesInHub,
  RunsInHub,
  TeamMates,
  TurnMarks,
} from './ports'
import type { TeamPrefaces } from './prefaces'
import type { TeamStarts } from './start-team'
import type { TeamBook } from './team-book'
import type { TurnHolds } from './turn-holds'

interface TeamHubDeps {
  sessions(): Pick<SessionRegistry, 'all' | 'get'>
  groups(): Pick<GroupBook<SessionRuntime>, 'membersOf' | 'nameOf' | 'renameGroup'>
  mates: TeamMates
  marks: TurnMarks
  letters: LetterBook
  holds: TurnHolds
  prefaces: TeamPrefaces
  seat: ManagerSeat
  starts: TeamStarts
  runs: RunsInHub
  ledger: LedgerInHub
  after: AfterInHub
  prWatches: PrWatchesInHub
  news: NewsInHub
  /** The sessions' command, and what they ask each other with it. */
  command: { forget(sessionId: string): void; dispose(): void }
}

interface TeamSend {
  /** Goes before the human's words, to `claude` only. */
  preface: string | null
  /** The first instruction of a team's manager. */
  firstForManager: boolean
}

/** Holds the books of teams, and tells them what happens to the sessions. */
export class TeamHub implements TurnStarter {
  constructor(
    readonly team: TeamBook,
    private readonly deps: TeamHubDeps,
  ) {}

  get launchTeam(): TeamStarts['launchTeam'] {
    return this.deps.starts.launchTeam
  }

  /** Reads the ledgers of teams and goes on with what they say. */
  async restore(): Promise<void> {
    const { ledger, prWatches, runs } = this.deps
    await ledger.restore()
    await prWatches.restore()
    await runs.restore()
  }

  /** Waits again for the limits that held sessions when the application ended. */
  rearmLimits(): void {
    this.deps.news.rearmLimits(this.deps.sessions().all())
  }

  /** The start is over: from here on letters and assignments may start processes. */
  begin(): void {
    const { after, letters, prWatches } = this.deps
    // Told before: news of the last run wakes nobody.
    endLostAssignments(this.deps)
    letters.open()
    after.begin()
    prWatches.begin()
  }

  dispose(): void {
    const { after, command, holds, news, prWatches, runs } = this.deps
    for (const book of [after, command, holds, news, prWatches, runs]) book.dispose()
  }

  onTurnStarted(session: SessionRuntime): void {
    this.team.onTurnStarted(session)
  }

  /** Its process ended, whoever wanted that. */
  noteLost(session: SessionRuntime): void {
    this.deps.runs.noteLost(session)
  }

  /** A process that has just started is in no turn, whatever the one before it did. */
  noteStarted(session: SessionRuntime): void {
    this.deps.runs.noteLost(session)
    this.deps.letters.noteStarted(session)
  }

  noteActivity(session: SessionRuntime): void {
    this.deps.news.noteActivity(session)
  }

  noteEvent(session: SessionRuntime, event: SessionEvent): void {
    this.deps.runs.noteEvent(session, event)
  }

  noteHumanSend(session: SessionRuntime, text: string): void {
    const { holds, letters, mates } = this.deps
    if (mates.isManager(session)) holds.noteWords(session)
    const manager = mates.managerOf(session)
    if (!manager) return
    const { id } = session.record
    const letter = { role: 'human' as const, from: id, fromTitle: headingOf(session), text }
    letters.deliver(manager, [letter], { lasting: true })
  }

  noteConflict(finder: SessionRuntime, other: SessionRuntime, files: string[]): void {
    this.deps.news.noteConflict(finder, other, files)
  }

  /** After each publication of the cards. */
  notePublished(): void {
    this.deps.holds.look()
  }

  limitResumeOf(sessionId: string): number | null {
    return this.deps.news.resumeAtOf(sessionId)
  }

  /** A run of the team looks after the session's pull request. */
  carries(sessionId: string): boolean {
    return this.deps.runs.active(sessionId)
  }

  carriesPr(repoPath: string, pr: number): boolean {
    return this.deps.runs.carriesPr(repoPath, pr)
  }

  ledgerRows(groupId: string): LedgerRow[] {
    return this.deps.ledger.rows(groupId)
  }

  ledgerEntries(groupId: string): TeamLedgerEntry[] {
    return this.deps.ledger.entries(groupId)
  }

  ledgerMember(memberId: string): LedgerMember | null {
    const { runs, sessions } = this.deps
    return ledgerMember(sessions().get(memberId), runs.phaseOf(memberId))
  }

  beforeSend(session: SessionRuntime, human: boolean): TeamSend {
    const { holds, mates, prefaces } = this.deps
    const leads = mates.isManager(session)
    if (human && leads) holds.beforeWords(session)
    return {
      preface: human ? (prefaces.forMember(session) ?? prefaces.forManager(session)) : null,
      firstForManager: leads && !session.instructed,
    }
  }

  /** How a manager's new conversation begins, with the lines that must be in it. */
  rebuildHead(session: SessionRuntime): RebuildHead | null {
    return this.deps.prefaces.rebuildHead(session)
  }

  /** A team that nobody named is called after its first instruction. */
  afterSend({ record }: SessionRuntime, text: string, { firstForManager }: TeamSend): void {
    const groups = this.deps.groups()
    const { groupId } = record
    if (!firstForManager || groupId === null) return
    const untitled = inEveryLocale(({ session }) => session.team.untitled)
    const name = sessionHeading(null, text)
    if (name === '' || !untitled.includes(groups.nameOf(groupId) ?? '')) return
    void groups.renameGroup(groupId, name)
  }

  /** False when the parent leads no team; nothing has changed then. */
  transferManager(parentId: string, childId: string): Promise<boolean> {
    return this.deps.seat.transfer(parentId, childId)
  }

  revertManager(parentId: string, childId: string): Promise<void> {
    return this.deps.seat.revert(parentId, childId)
  }

  /** The session hands over no more, whatever came of it. */
  noteHandoverEnded(sessionId: string): void {
    const session = this.deps.sessions().get(sessionId)
    if (session) this.deps.letters.resumeAfterHandover(session)
  }

  /** The pull request was merged or closed a moment ago. */
  notePrEnded(repoPath: string, pr: number): void {
    this.deps.prWatches.lookNow(repoPath, pr)
  }

  /** Ends what the team still had under way; its sessions are on their way to the trash. */
  closeTeam(groupId: string): void {
    const { ledger, letters, prWatches, runs } = this.deps
    prWatches.closeTeam(groupId)
    for (const session of this.deps.groups().membersOf(groupId)) {
      runs.forget(session.record.id)
      letters.drop(session)
    }
    ledger.closeTeam(groupId)
  }

  /** Before its process has ended: it may act on other sessions no more. */
  forget(sessionId: string): void {
    const { command, holds, marks, news, sessions } = this.deps
    command.forget(sessionId)
    news.forget(sessionId)
    for (const ids of Object.values(marks)) ids.delete(sessionId)
    const session = sessions().get(sessionId)
    if (session) holds.forget(session)
  }

  /** After it has left the list. */
  removed(sessionId: string): void {
    this.deps.runs.forget(sessionId)
    this.deps.after.lookAgain()
  }

  memberLimitChanged(): void {
    this.deps.after.lookAgain()
  }
}
