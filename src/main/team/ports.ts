import type { SessionEvent, TeamLetter } from '../../shared/session/events'
import type { TurnEnd } from '../../shared/session/turn-end'
import type { SettledCi } from '../../shared/shell/notification'
import type { CommandReply } from '../../shared/team/command-reply'
import type { LedgerRow } from '../../shared/team/ledger'
import type { LedgerDep, TeamLedgerEntry } from '../../shared/team/ledger-entry'
import type { MemberPhase } from '../../shared/team/member-run'
import type { SessionRuntime } from '../session/runtime'

// What the books of teams ask of each other. Each gets these functions, not the other books whole.

export type Delivery =
  { ok: true; held: boolean } | { ok: false; reason: 'gone' | 'handingOff' | 'pending' }

export interface DeliverOptions {
  /** Holds them although they could be written now. */
  hold?: boolean
  /**
   * Nobody reads a refusal: letters that the application writes itself wait for the end of a
   * handover, and then go to whoever leads the team.
   */
  lasting?: boolean
}

/** Letters between sessions. The contract of a member goes in front of its first ones by itself. */
export interface Letters {
  deliver(target: SessionRuntime, letters: TeamLetter[], options?: DeliverOptions): Delivery
  /** Hands over what is held for the session, if it can take letters now. */
  release(target: SessionRuntime): void
}

/** Who is in the team, without sessions that are on their way out. */
export interface TeamMates {
  isManager(session: SessionRuntime): boolean
  /** Null for the manager itself, and outside a team. */
  managerOf(session: SessionRuntime): SessionRuntime | null
  /** Without the manager. */
  membersOf(groupId: string): SessionRuntime[]
  leaderOf(groupId: string): SessionRuntime | null
}

/**
 * Ids of members to whom something happened in their present turn. Their next turn's start forgets it,
 * but for `leaving`.
 */
export interface TurnMarks {
  /** Wrote to its manager with `vantrel report`. */
  readonly reported: Set<string>
  /** `vantrel stop` ended the turn. */
  readonly stopped: Set<string>
  /** Goes to the trash when its turn ends; its manager hears no more of it. */
  readonly leaving: Set<string>
}

/** Brings a new member up. A start that fails is a refusal, and leaves no session behind. */
export type SpawnMember = (
  manager: SessionRuntime,
  title: string,
  assignment: Assignment,
) => Promise<{ ok: true; member: SessionRuntime } | { ok: false; reason: string }>

/** A pull request that the manager named for an assignment with `--pr`. */
export interface NamedPr {
  number: number
  /** Null when GitHub couldn't be asked. */
  head: string | null
  verified: boolean
}

export interface Assignment {
  text: string
  /** The spec is settled first. */
  grill: boolean
  named: NamedPr | null
}

/** One run for each member's assignment, from the skills to the report. */
export interface MemberRuns {
  /**
   * The first assignment of a new member: chooses the skills, waits for its worktree's setup and
   * writes to it. Answers at once.
   */
  start(manager: SessionRuntime, member: SessionRuntime, assignment: Assignment): void
  /** What `vantrel tell` does. `answer`: the words answer a question about the spec. */
  assign(
    manager: SessionRuntime,
    member: SessionRuntime,
    assignment: Assignment,
    answer: boolean,
  ): Promise<CommandReply>
  approve(member: SessionRuntime): CommandReply
  /** Ends the settling of a spec; false when none was under way. */
  dropSpec(member: SessionRuntime): boolean
  /** True when the run has taken the turn's end over. */
  turnEnded(member: SessionRuntime, reported: boolean): boolean
  phaseOf(memberId: string): MemberPhase | null
  /** The pull request that another member's run carries already. */
  namePr(
    repoPath: string,
    ref: { number: number; repo: string | null },
    self: string | null,
  ): Promise<{ ok: true; named: NamedPr } | { ok: false; refusal: string }>
}

/** Who got what, and how far it is. */
export interface TeamLedger {
  /** A new assignment of the member. One that it still had is closed. */
  open(
    entry: Pick<
      TeamLedgerEntry,
      'groupId' | 'repoPath' | 'memberId' | 'memberTitle' | 'assignment' | 'grill' | 'assignedPr'
    >,
  ): void
  /** Changes the present assignment of the member. */
  patch(memberId: string, change: Partial<TeamLedgerEntry>): void
  /** The newest assignment of the member, also one that has ended. */
  current(memberId: string): TeamLedgerEntry | null
  entries(groupId: string): TeamLedgerEntry[]
  rows(groupId: string): LedgerRow[]
}

/** Assignments that wait until others are merged. */
export interface TeamAfter {
  /** What `vantrel spawn --after` does, once its words are read. */
  wait(
    manager: SessionRuntime,
    title: string,
    text: string,
    grill: boolean,
    deps: LedgerDep[],
  ): CommandReply
  /** What one word behind `--after` means. */
  resolve(
    manager: SessionRuntime,
    token: string,
  ): Promise<{ ok: true; dep: LedgerDep } | { ok: false; refusal: string }>
  /** Places that waiting assignments take. */
  waiting(groupId: string): number
  lookAgain(): void
}

/** Pull requests whose members have reported. */
export interface PrWatches {
  /** `mergeable`: as GitHub said when the report was written. */
  watch(member: SessionRuntime, pr: number, base: string, mergeable: string): void
}

/** What a manager hears of its members beside their reports. */
export interface TeamNews {
  /** Of any session: what waited for its silence to go on is off. */
  turnStarted(session: SessionRuntime): void
  /**
   * A member's turn that had content, and that asks nobody. The marks of the turn still stand. Its
   * run is asked here first (`MemberRuns.turnEnded`): work in the background may go on for half an
   * hour before the end counts.
   */
  turnEnded(member: SessionRuntime, turn: TurnEnd): void
  /** How the checks of a member's pull request ended, when no run looks after them. */
  noteCi(member: SessionRuntime, settled: SettledCi, sawPending: boolean): void
  noteStall(member: SessionRuntime, stall: MemberStall): void
  /** Books the resume of a session that met its usage limit; `until` as the limit says. */
  noteLimit(session: SessionRuntime, until: number | null): void
  resumeAtOf(sessionId: string): number | null
}

export type MemberStall =
  | { kind: 'noReport'; lastReply: string; background: boolean }
  | { kind: 'interrupted' }
  | { kind: 'backgroundHeld'; lastReply: string; minutes: number }
  | { kind: 'apiError' }
  | { kind: 'exited' }
  | { kind: 'wakeFailed'; reason: string }
  | { kind: 'question'; question: string }

// What the hub of teams tells each book besides. A book's own class may do more.

export interface RunsInHub extends MemberRuns {
  restore(): Promise<unknown>
  noteEvent(session: SessionRuntime, event: SessionEvent): void
  /** Its process ended, or another one took its place. */
  noteLost(session: SessionRuntime): void
  /** Looks after the session's pull request. */
  active(sessionId: string): boolean
  carriesPr(repoPath: string, pr: number): boolean
  /** Ends the run without a word: the session goes, or its whole team. */
  forget(sessionId: string): void
  dispose(): void
}

export interface LedgerInHub extends TeamLedger {
  /** Assignments that their members haven't got yet. */
  unarrived(): TeamLedgerEntry[]
  /** Also drops the entries of teams that are gone. */
  restore(): Promise<unknown>
  closeTeam(groupId: string): void
}

export interface AfterInHub extends TeamAfter {
  /** The application has started: from here on members may be. */
  begin(): void
  dispose(): void
}

export interface PrWatchesInHub extends PrWatches {
  restore(): Promise<unknown>
  /** The application has started: what is read now may be told. */
  begin(): void
  /** Somebody has seen that the pull request is no longer open. */
  lookNow(repoPath: string, pr: number): void
  closeTeam(groupId: string): void
  dispose(): void
}

export interface NewsInHub extends TeamNews {
  noteActivity(session: SessionRuntime): void
  noteConflict(finder: SessionRuntime, other: SessionRuntime, files: string[]): void
  /** At the start of the application: books again what the limits of the last run hold. */
  rearmLimits(sessions: SessionRuntime[]): void
  forget(sessionId: string): void
  dispose(): void
}
