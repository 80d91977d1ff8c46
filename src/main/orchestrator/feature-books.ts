import type { SessionEvent } from '../../shared/session/events'
import type { SettledCi } from '../../shared/shell/notification'
import type { LedgerRow } from '../../shared/team/ledger'
import type { MemoView } from '../../shared/team/memo'
import type { WorkBoardView } from '../../shared/team/work-board'
import type { BriefBook } from '../briefs/brief-book'
import type { CiWatchBook } from '../ci-watch/ci-watch-book'
import type { ConciergeBook } from '../concierge/concierge-book'
import type { ConciergeRunBook } from '../concierge/run-book'
import type { CatchupBook } from '../digest/catchup-book'
import type { DigestPipeline } from '../digest/digest-pipeline'
import type { TeamEnv } from '../driver/types'
import type { OverlapBook } from '../overlap/overlap-book'
import type { RemoteBook } from '../remote/remote-book'
import type { SessionRuntime } from '../session/runtime'
import type { TurnHolder, TurnListener, TurnStarter } from '../session/turn-book'
import type { MemberStall } from '../team/ports'

// What the sessions' hub asks of each feature around it, and tells it.

/** Everything about teams but their groups. */
export interface TeamHub extends TurnStarter {
  /** Null until sessions can run the `vantrel` command. */
  team: TeamBook | null
  /** Reads the ledgers of teams and goes on with what they say. */
  restore(): Promise<unknown>
  /** Waits again for the limits that held sessions when the application ended. */
  rearmLimits(): void
  dispose(): void
  noteActivity(session: SessionRuntime): void
  noteEvent(session: SessionRuntime, event: SessionEvent): void
  noteHumanSend(session: SessionRuntime, text: string): void
  /** A spec page is there, at this path within the session's worktree. */
  noteSpecMade(sessionId: string, path: string): void
  limitResumeOf(sessionId: string): number | null
  /** A run of the team looks after the session's pull request. */
  carries(sessionId: string): boolean
  carriesPr(repoPath: string, pr: number): boolean
  /** Merging what the two have committed would conflict in these files. The first one found it. */
  noteConflict(finder: SessionRuntime, other: SessionRuntime, files: string[]): void
  ledgerRows(groupId: string): LedgerRow[]
  beforeSend(session: SessionRuntime, human: boolean): TeamSend
  afterSend(session: SessionRuntime, text: string, sent: TeamSend): void
  /** False when the parent leads no team; nothing has changed then. */
  transferManager(parentId: string, childId: string): Promise<boolean>
  revertManager(parentId: string, childId: string): Promise<unknown>
  /** Ends what the team still had under way; its sessions are on their way to the trash. */
  closeTeam(groupId: string): void
  /** Before its process has ended: it may act on other sessions no more. */
  forget(sessionId: string): void
  /** After it has left the list. */
  removed(sessionId: string): void
  memberLimitChanged(): void
}

export interface TeamSend {
  /** Goes before the human's words, to `claude` only. */
  preface: string | null
  /** The first instruction of a team's manager. */
  firstForManager: boolean
}

export interface TeamBook extends TurnHolder, TurnListener {
  envFor(session: SessionRuntime): TeamEnv
  noteStarted(session: SessionRuntime): void
  noteMemberStall(session: SessionRuntime, stall: MemberStall): void
  /** `sawPending`: the checks ended after the turn, not before. */
  noteMemberCi(session: SessionRuntime, settled: SettledCi, sawPending: boolean): void
}

/** What a team's manager promised. */
export interface MemoBook {
  open(sessionId: string): MemoView[]
  noteHuman(sessionId: string, text: string, lastReply: string | null): void
  moveOpen(fromId: string, toId: string): void
  skipNextHuman(sessionId: string): void
  cancelSkip(sessionId: string): void
  forget(sessionId: string): Promise<unknown>
}

/** Goes on in a new conversation when a manager's is full. */
export interface ContextRebuildBook extends TurnListener {
  /** Whether the session is a team's manager. */
  applies(session: SessionRuntime): boolean
  noteEvent(session: SessionRuntime, event: SessionEvent): void
  forget(sessionId: string): void
}

export interface WorkStatusBook extends TurnListener {
  viewOf(session: SessionRuntime): WorkBoardView | null
  forget(sessionId: string): void
}

/** Texts written in the user's name. */
export interface ComposeBook extends TurnStarter, TurnHolder {
  forget(sessionId: string): void
}

export interface FeatureBooks {
  teams: TeamHub
  memos: MemoBook
  rebuild: ContextRebuildBook
  workStatus: WorkStatusBook
  runs: ConciergeRunBook
  concierge: ConciergeBook
  ciWatch: CiWatchBook
  remote: RemoteBook
  overlap: OverlapBook
  digest: DigestPipeline
  catchups: CatchupBook
  briefs: BriefBook
  compose: ComposeBook
  /** The turn that runs now, written out for a branch of the session; null when none runs. */
  inFlightOf(session: SessionRuntime): Promise<string | null>
}
