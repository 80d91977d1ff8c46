import {
  type ConciergePlan,
  DEFAULT_WORKFLOW,
  isConciergeKind,
  readSkills,
} from '../concierge/workflow'
import { asList, asName, asNumber, asRecord, asText, asWhole, isOneOf } from '../read'
import { isAiSeat } from '../review/ai-review'

const PHASES = ['grilling', 'approval', 'working', 'ci', 'reviewing'] as const
export type MemberPhase = (typeof PHASES)[number]

/** How a member dealt with the findings it was handed. */
export interface OutcomeCounts {
  fixed: number
  reasoned: number
  left: number
  unknown: number
}

export type AiResult =
  /** `missed`: the reviewer seats that failed. */
  | { kind: 'posted'; head: string; threadIds: string[]; missed?: string[] }
  | { kind: 'none'; head: string; missed?: string[] }
  | { kind: 'skipped'; reason: string }

/** One AI review of a member's pull request. */
export interface AiCycle {
  result: AiResult
  delivered: boolean
  outcome?: OutcomeCounts
  /** When a review that met the usage limit is tried again (epoch ms); null when nobody knows. */
  limitRetry?: number | null
}

/** How far a team member's assignment is, as `member-runs.json` keeps it. */
export interface MemberRunRecord {
  memberId: string
  phase: MemberPhase
  plan: ConciergePlan
  /** A question or a spec has reached its manager, who has the next move. */
  asked: boolean
  /** What it asked in the middle of its work is for the person to decide: it waits for the answer. */
  policy: boolean
  assignment: string
  spec: string | null
  specFile: string | null
  prBase: string | null
  prHead: string | null
  pr: number | null
  ciFixes: number
  reviewFixes: number
  aiCycles: AiCycle[]
  ciSince: number | null
  ciWarned: boolean
  conflictFixed: boolean
  behindFixed: boolean
  /** It was told to push what it had left in its worktree. */
  pushAsked: boolean
}

export function readRun(value: unknown): MemberRunRecord | null {
  const stored = asRecord(value)
  const memberId = asName(stored.memberId)
  if (memberId === null || !isOneOf(PHASES, stored.phase)) return null
  const pr = asWhole(stored.pr, 1)
  // Both are about a pull request; without one the work goes on.
  const lost = pr === null && (stored.phase === 'ci' || stored.phase === 'reviewing')
  return {
    memberId,
    phase: lost ? 'working' : stored.phase,
    plan: readPlan(stored.plan),
    // Earlier versions only said so by the phase.
    asked: typeof stored.asked === 'boolean' ? stored.asked : stored.phase === 'approval',
    policy: stored.policy === true,
    assignment: asText(stored.assignment),
    spec: asName(stored.spec),
    specFile: asName(stored.specFile),
    prBase: asName(stored.prBase),
    prHead: asName(stored.prHead),
    pr,
    ciFixes: asWhole(stored.ciFixes, 0) ?? 0,
    reviewFixes: asWhole(stored.reviewFixes, 0) ?? 0,
    aiCycles: aiCyclesOf(stored.aiCycles),
    ciSince: asNumber(stored.ciSince),
    ciWarned: stored.ciWarned === true,
    conflictFixed: stored.conflictFixed === true,
    behindFixed: stored.behindFixed === true,
    pushAsked: stored.pushAsked === true,
  }
}

function readPlan(value: unknown): ConciergePlan {
  const { kind, label, skills } = asRecord(value)
  return {
    kind: isConciergeKind(kind) ? kind : 'feature',
    label: asText(label),
    skills: readSkills(skills) ?? { ...DEFAULT_WORKFLOW },
  }
}

function aiCyclesOf(value: unknown): AiCycle[] {
  return asList(value).flatMap(item => {
    const stored = asRecord(item)
    const result = readResult(stored.result)
    if (!result) return []
    const outcome = result.kind === 'skipped' ? null : outcomeCountsOf(stored.outcome)
    const { limitRetry } = stored
    return {
      result,
      delivered: stored.delivered === true,
      ...(outcome && { outcome }),
      ...((limitRetry === null || typeof limitRetry === 'number') && { limitRetry }),
    }
  })
}

function readResult(value: unknown): AiResult | null {
  const { kind, head, threadIds, missed, reason } = asRecord(value)
  if (kind === 'skipped') return typeof reason === 'string' ? { kind, reason } : null
  if (typeof head !== 'string') return null
  const seats = missedOf(missed)
  if (kind === 'none') return { kind, head, ...seats }
  if (kind !== 'posted' || !Array.isArray(threadIds)) return null
  return { kind, head, threadIds: threadIds.filter(id => typeof id === 'string'), ...seats }
}

function missedOf(value: unknown): { missed?: string[] } {
  const missed = asList(value).filter(isAiSeat)
  return missed.length > 0 ? { missed } : {}
}

function outcomeCountsOf(value: unknown): OutcomeCounts | null {
  const { fixed, reasoned, left, unknown } = asRecord(value)
  const counts = [fixed, reasoned, left, unknown]
  return counts.every(count => typeof count === 'number')
    ? ({ fixed, reasoned, left, unknown } as OutcomeCounts)
    : null
}
