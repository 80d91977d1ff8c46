import { t } from '../../shared/i18n'
import type { RepoInstructionsView, RepoRule } from '../../shared/instructions/repo-instructions'
import { messageOf } from '../../shared/result'
import { namesOf, readDiff, type WrittenFile } from '../../shared/review/diff-files'
import {
  type Finding,
  isBlocking,
  MAX_FINDINGS,
  readFindings,
  readRuleFindings,
  readVerdicts,
  ruleSeatId,
} from '../../shared/review/findings'
import type { ReviewEntry } from '../../shared/review/log-entry'
import { reviewBody, reviewThreads } from '../../shared/review/posted-review'
import {
  aiLensPrompt,
  aiRulePrompt,
  aiVerifyPrompt,
  LENSES,
  type Materials,
  type PriorThread,
} from '../../shared/review/prompts'
import { missedText } from '../../shared/review/report'
import type { AiResult } from '../../shared/team/member-run'
import { pastLimit } from '../github/lost-way'
import type { AiReviewPost } from '../github/send-review'
import type { SessionRuntime } from '../session/runtime'
import { type PostPorts, postReview } from './post-review'
import { coveredBy, ruleSeats } from './rule-seats'

const RULE_SEATS_AT_ONCE = 4

type Member = SessionRuntime

interface ReviewInput {
  pr: number
  assignment: string
  spec: string | null
  /** The review before this one. */
  previous: { head: string; threadIds: string[] } | null
}

interface AiReviewerDeps {
  head(repoPath: string, pr: number): Promise<string>
  diff(member: Member, worktreePath: string, head: string): Promise<string>
  delta(worktreePath: string, from: string, to: string): Promise<string>
  /** One run of `claude` in the worktree. */
  ask(member: Member, worktreePath: string, prompt: string, signal: AbortSignal): Promise<string>
  premise(repoPath: string): Promise<string>
  instructions(repoPath: string): Promise<Pick<RepoInstructionsView, 'claudeMd' | 'rules'>>
  prText(repoPath: string, pr: number): Promise<{ title: string; body: string }>
  shots(worktreePath: string): Promise<Materials['shots']>
  threads(repoPath: string, ids: string[]): Promise<PriorThread[]>
  post(repoPath: string, pr: number, review: AiReviewPost): Promise<string[]>
  posted(repoPath: string, pr: number, commit: string): Promise<string[] | null>
  record?(entry: ReviewEntry): Promise<unknown>
  /** Between two questions to GitHub. */
  wait?(ms: number): Promise<unknown>
}

export type AiReviewer = (
  member: Member,
  input: ReviewInput,
  signal: AbortSignal,
) => Promise<AiResult>

interface Seat {
  ids: string[]
  prompt: string
  read(answer: string): Finding[] | null
}

type Answer = { ids: string[]; findings: Finding[] } | { ids: string[]; failure: string }

/** Ends a review that didn't come to a result. */
class Skipped extends Error {}

/**
 * Lets several readers who didn't write a change look at it, and posts what a last one confirms. It
 * never rejects: a review that didn't happen is told as that, and never as one without findings.
 */
export function createAiReviewer(deps: AiReviewerDeps): AiReviewer {
  return async (member, input, signal) => {
    try {
      return await review(patient(deps, signal), member, input, signal)
    } catch (error) {
      const { aborted, failed } = t.aiReview.skip
      const reason = signal.aborted ? aborted : failed(lineOf(error))
      return { kind: 'skipped', reason: error instanceof Skipped ? error.message : reason }
    }
  }
}

/** A spent limit of GitHub passes, and what the readers found was paid for. */
function patient(deps: AiReviewerDeps, signal: AbortSignal): AiReviewerDeps {
  const past =
    <A extends unknown[], T>(ask: (...args: A) => Promise<T>) =>
    (...args: A) =>
      pastLimit(() => ask(...args), signal, deps.wait)
  return {
    ...deps,
    head: past(deps.head),
    prText: past(deps.prText),
    threads: past(deps.threads),
    posted: past(deps.posted),
    post: past(deps.post),
  }
}

async function review(
  deps: AiReviewerDeps,
  member: Member,
  input: ReviewInput,
  signal: AbortSignal,
): Promise<AiResult> {
  const { skip } = t.aiReview
  const { repoPath, worktreePath } = member.record
  const { pr, previous } = input
  if (!worktreePath) throw new Skipped(skip.noWorktree)
  const unread = (error: unknown): never => {
    throw new Skipped(skip.diffFailed(lineOf(error)))
  }
  const head = await deps.head(repoPath, pr).catch(unread)
  const [posted, { materials, rules }] = await Promise.all([
    // The application may have ended between posting a review and noting it.
    deps.posted(repoPath, pr, head).catch(unread),
    deps
      .diff(member, worktreePath, head)
      .catch(unread)
      .then(diff => gather(deps, { repoPath, worktreePath }, input, { head, diff })),
  ])
  if (posted?.length) return { kind: 'posted', head, threadIds: posted }
  if (posted) return { kind: 'none', head }

  const ask = (prompt: string) => deps.ask(member, worktreePath, prompt, signal)
  const answers = await askSeats(materials, rules, ask)
  if (signal.aborted) throw new Skipped(skip.aborted)
  const failed = answers.flatMap(answer => ('failure' in answer ? answer : []))
  const [first] = failed
  if (first && failed.length === answers.length) throw new Skipped(skip.allLenses(first.failure))
  const missed = failed.flatMap(({ ids }) => ids)

  const candidates = answers.flatMap(answer => ('findings' in answer ? answer.findings : []))
  const verified =
    candidates.length === 0
      ? []
      : await verify(aiVerifyPrompt(candidates, rules.flat(), materials), candidates, ask).catch(
          error => {
            throw new Skipped(signal.aborted ? skip.aborted : lineOf(error) + missedText(missed))
          },
        )
  const kept = verified.slice(0, MAX_FINDINGS)
  const blocking = kept.filter(isBlocking)
  const seats = missed.length > 0 ? { missed } : {}
  const log = async (threadIds: string[]) => {
    const ids = new Map(blocking.map((finding, i) => [finding, threadIds[i] ?? null]))
    await deps.record?.({
      repoPath,
      pr,
      commit: head,
      at: Date.now(),
      candidates: candidates.length,
      kept: kept.length,
      truncated: verified.length - kept.length,
      findings: kept.map(finding => {
        const { seat, severity, path, line, body } = finding
        const threadId = ids.get(finding) ?? null
        return { seat, severity, path, line, body, threadId, outcome: null }
      }),
    })
  }

  const ports: PostPorts = {
    post: posting => deps.post(repoPath, pr, posting),
    posted: () => deps.posted(repoPath, pr, head),
  }
  if (blocking.length === 0) {
    const correctness = failed.find(({ ids }) => ids.includes('correctness'))
    if (correctness) {
      const others = missedText(missed.filter(seat => seat !== 'correctness'))
      throw new Skipped(skip.correctnessMissed(correctness.failure) + others)
    }
    if (!signal.aborted) await leaveTrace(head, ports)
    await log([])
    return { kind: 'none', head, ...seats }
  }
  const threads = reviewThreads(blocking, materials.diff)
  if (!threads) throw new Skipped(skip.noPlace)
  if (signal.aborted) throw new Skipped(skip.aborted)
  const posting = { commitOid: head, body: reviewBody(threads.length), threads }
  const known = previous?.threadIds ?? []
  const threadIds = await postReview(posting, known, signal, ports).catch(error => {
    throw new Skipped(signal.aborted ? skip.aborted : skip.postFailed(lineOf(error)))
  })
  await log(threadIds)
  return { kind: 'posted', head, threadIds, ...seats }
}

async function gather(
  deps: AiReviewerDeps,
  { repoPath, worktreePath }: { repoPath: string; worktreePath: string },
  { pr, assignment, spec, previous }: ReviewInput,
  { head, diff }: { head: string; diff: string },
): Promise<{ materials: Materials; rules: RepoRule[][] }> {
  const files = readDiff(diff)
  const touched = namesOf(files)
  const [premise, { claudeMd, rules: all }, threads, delta] = await Promise.all([
    deps.premise(repoPath),
    deps.instructions(repoPath),
    previous ? deps.threads(repoPath, previous.threadIds) : [],
    // The commit is gone when the branch was rewritten; the whole diff is there all the same.
    previous ? deps.delta(worktreePath, previous.head, head).catch(() => '') : '',
  ])
  const rules = ruleSeats(all, touched)
  const [prText, shots] =
    rules.length > 0
      ? await Promise.all([deps.prText(repoPath, pr), deps.shots(worktreePath)])
      : [null, null]
  const materials = { premise, claudeMd, assignment, spec, pr: prText, shots }
  // The branch may have taken in what others did to the base.
  const ours = new Set(touched)
  const since = readDiff(delta).filter(file => namesOf([file]).some(name => ours.has(name)))
  const read = { previous: threads, delta: since, diff: files }
  return { materials: { ...materials, ...read }, rules }
}

/** In the order of the seats, whoever answers first. */
async function askSeats(
  materials: Materials,
  rules: RepoRule[][],
  ask: (prompt: string) => Promise<string>,
): Promise<Answer[]> {
  const sit = async ({ ids, prompt, read }: Seat): Promise<Answer> => {
    try {
      const findings = read(await ask(prompt))
      return findings ? { ids, findings } : { ids, failure: t.aiReview.skip.unreadable }
    } catch (error) {
      return { ids, failure: lineOf(error) }
    }
  }
  const lenses = LENSES.map(lens =>
    sit({
      ids: [lens],
      prompt: aiLensPrompt(lens, materials),
      read: answer => readFindings(answer, lens),
    }),
  )
  const touched = namesOf(materials.diff)
  const answers: Answer[] = []
  const waiting = rules.entries()
  const next = async () => {
    for (const [at, seat] of waiting) {
      const names = seat.map(({ name }) => name)
      const covered = coveredBy(seat)
      const isPart = (file: WrittenFile) => namesOf([file]).some(covered)
      const part = { diff: materials.diff.filter(isPart), delta: materials.delta.filter(isPart) }
      answers[at] = await sit({
        ids: names.map(ruleSeatId),
        prompt: aiRulePrompt(seat, { ...materials, ...part }, touched),
        read: answer => readRuleFindings(answer, names),
      })
    }
  }
  await Promise.all(Array.from({ length: RULE_SEATS_AT_ONCE }, next))
  return [...(await Promise.all(lenses)), ...answers]
}

async function verify(
  prompt: string,
  candidates: Finding[],
  ask: (prompt: string) => Promise<string>,
): Promise<Finding[]> {
  const { verifyFailed, verifyUnreadable } = t.aiReview.skip
  const answer = await ask(prompt).catch(error => {
    throw new Error(verifyFailed(lineOf(error)))
  })
  const verdicts = readVerdicts(answer, candidates)
  if (!verdicts) throw new Error(verifyUnreadable)
  return verdicts
}

/** People see that the commit was looked at. Nothing depends on it. */
async function leaveTrace(commitOid: string, { post, posted }: PostPorts): Promise<void> {
  try {
    if ((await posted()) === null) await post({ commitOid, body: reviewBody(0), threads: [] })
  } catch (error) {
    console.warn('Could not note on GitHub that a review found nothing', error)
  }
}

function lineOf(error: unknown): string {
  return messageOf(error).replace(/\s+/g, ' ').trim()
}
