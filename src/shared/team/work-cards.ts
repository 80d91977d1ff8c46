import type { PrStage } from '../github/pr-stage'
import { inEveryLocale, t } from '../i18n'
import { assignmentLine } from './ledger-deps'
import type { LedgerDep, RunEnd, TeamLedgerEntry } from './ledger-entry'
import type { WorkColumn, WorkMark, WorkState } from './work-board'
import type { AiStatus } from './work-status'

// Where each piece of work stands on the board, and in which words.

export const PLACE: Record<WorkState, { column: WorkColumn; mark: WorkMark }> = {
  stopped: { column: 'turn', mark: 'err' },
  merge: { column: 'turn', mark: 'you' },
  decide: { column: 'turn', mark: 'you' },
  send: { column: 'turn', mark: 'you' },
  confirm: { column: 'turn', mark: 'you' },
  external: { column: 'waiting', mark: 'wait' },
  queued: { column: 'waiting', mark: 'wait' },
  humanReview: { column: 'review', mark: 'wait' },
  aiReview: { column: 'review', mark: 'aside' },
  ci: { column: 'review', mark: 'wait' },
  approval: { column: 'review', mark: 'wait' },
  working: { column: 'progress', mark: 'run' },
  grilling: { column: 'progress', mark: 'run' },
  merged: { column: 'done', mark: 'done' },
  closed: { column: 'done', mark: 'done' },
  noPr: { column: 'done', mark: 'done' },
}

/** What each word of the conversation's reader makes of a card. */
export const AI_STATE: Record<AiStatus, WorkState> = {
  humanDecision: 'decide',
  humanToSend: 'send',
  unconfirmed: 'confirm',
  external: 'external',
  blocked: 'queued',
  working: 'working',
}

/** How members get on stands in the ledger, so only these may correct one of its cards. */
export const OVERRIDES: ReadonlySet<AiStatus> = new Set<AiStatus>([
  'humanDecision',
  'humanToSend',
  'unconfirmed',
  'external',
])

/** `untouched`: the assignment surely left the member's earlier pull request as it was. */
export const END_PLACE: Record<
  RunEnd,
  { place: 'green' | 'stopped' | 'noPr' | 'closed' | 'drop'; untouched: boolean }
> = {
  green: { place: 'green', untouched: false },
  red: { place: 'stopped', untouched: false },
  reviewLeft: { place: 'stopped', untouched: false },
  ciStalled: { place: 'stopped', untouched: false },
  prUnknown: { place: 'stopped', untouched: false },
  restarted: { place: 'stopped', untouched: false },
  noPr: { place: 'noPr', untouched: true },
  prClosed: { place: 'closed', untouched: false },
  specDropped: { place: 'drop', untouched: true },
}

/** By the calendar of this Mac: a day doesn't end at midnight in Greenwich. */
export function sameDay(a: number, b: number): boolean {
  return new Date(a).toDateString() === new Date(b).toDateString()
}

/** The pull request that an assignment works on, looked for as its run does. */
export function workPrOf(
  { pr, assignedPr, memberId }: TeamLedgerEntry,
  branchPrs: ReadonlyMap<string, number>,
): number | null {
  return pr ?? branchPrs.get(memberId) ?? assignedPr
}

export function whoOf(state: WorkState, { memberTitle, assignment }: TeamLedgerEntry): string {
  const { you, aiReviewer, member } = t.workBoard
  if (PLACE[state].column === 'turn') return you
  return state === 'aiReview' ? aiReviewer : member(memberTitle || assignmentLine(assignment))
}

/**
 * Whether the reader means a member. Its prompt asks for the same word, but what was read before the
 * language was changed keeps that of then.
 */
export function isMemberLabel(who: string | null): boolean {
  const heads = inEveryLocale(({ workBoard }) => workBoard.member('').replace(/[\s()（）]+$/, ''))
  return heads.some(head => head !== '' && who?.startsWith(head))
}

export function queuedOn(after: LedgerDep[]): string {
  const labels = after.map(dep => (dep.kind === 'pr' ? `#${dep.pr}` : dep.label))
  return t.workBoard.next.queuedDeps(labels.join(t.nextChat.fold.joiner) || '—')
}

export function stageText({ draft, review, approvals, required, reviewers, ci }: PrStage): string {
  const { stage } = t.workBoard
  const parts = [draft ? stage.draft : stage.ready]
  if (review === 'changes') parts.push(stage.changes)
  else if (!draft && required) parts.push(stage.approvalsOf(approvals, required))
  else if (!draft && approvals > 0) parts.push(stage.approvals(approvals))
  if (!draft && review !== 'approved' && reviewers > 0) parts.push(stage.reviewers(reviewers))
  if (ci === 'red') parts.push(stage.ciRed)
  if (ci === 'pending') parts.push(stage.ciPending)
  return parts.join(' · ')
}
