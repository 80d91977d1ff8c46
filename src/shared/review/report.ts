import { fmtClock, type UsageWindow } from '../accounts/usage'
import { t } from '../i18n'
import { isLimitText, limitResetAt } from '../session/usage-limit-text'
import type { AiResult } from '../team/member-run'
import { ruleOfSeat } from './findings'
import { LENSES } from './prompts'

export const MAX_AI_CYCLES = 3

const HOUR_MS = 3_600_000
const AI_LIMIT_RETRY_MAX_WAIT_MS = 6 * HOUR_MS

export interface ReportedCycle {
  result: AiResult
  /** How many of its threads are still unresolved; null when that couldn't be read. */
  open: number | null
  /** When it was tried again after a usage limit; null when it met one and wasn't. */
  limitRetry?: number | null
  /** When it will be: the report is written before. */
  limitPending?: number
}

export function seatName(seat: string): string {
  const lens = LENSES.find(one => one === seat)
  return lens ? t.aiReview.lensName[lens] : t.aiReview.ruleSeat(ruleOfSeat(seat) ?? seat)
}

/** Names the seats that failed; empty when none did. */
export function missedText(seats: string[] = []): string {
  const { lensSep, report } = t.aiReview
  return seats.length > 0 ? report.missed(seats.map(seatName).join(lensSep)) : ''
}

/** What a member's conversation says of one review. */
export function aiNotice(pr: number, result: AiResult): string {
  const { notice } = t.aiReview
  if (result.kind === 'skipped') return notice.skipped(result.reason)
  const told = result.kind === 'none' ? notice.none(pr) : notice.posted(pr, blockingOf(result))
  return told + missedText(result.missed)
}

/** What a member's last report says of its reviews. */
export function aiReviewReport(cycles: ReportedCycle[]): string {
  const lines = cycles.map((cycle, i) => cycleLine(cycle, i + 1) + limitText(cycle))
  return [...lines, ...closing(cycles)].join('\n')
}

/** When a review that met the usage limit is worth another try; null when that is too far, or unknown. */
export function aiLimitRetryAt(text: string, limits: UsageWindow[], now: number): number | null {
  if (!isLimitText(text)) return null
  const resets = limits
    .filter(({ utilization }) => utilization >= 100)
    .map(({ resetsAt }) => Date.parse(resetsAt ?? ''))
    .filter(at => at > now)
  const at = limitResetAt(text, now) ?? (resets.length > 0 ? Math.max(...resets) : null)
  return at !== null && at - now <= AI_LIMIT_RETRY_MAX_WAIT_MS ? at : null
}

function blockingOf(result: AiResult): number {
  return result.kind === 'posted' ? result.threadIds.length : 0
}

function openOf({ result, open }: ReportedCycle): number | null {
  return blockingOf(result) === 0 ? 0 : open
}

function cycleLine(cycle: ReportedCycle, n: number): string {
  const { report } = t.aiReview
  const { result } = cycle
  if (result.kind === 'skipped') return report.skipped(n, result.reason)
  return report.cycle(n, blockingOf(result), openOf(cycle)) + missedText(result.missed)
}

function limitText({ limitPending, limitRetry }: ReportedCycle): string {
  const { report } = t.aiReview
  if (limitPending !== undefined) return report.limitPending(fmtClock(limitPending))
  if (limitRetry === undefined) return ''
  return limitRetry === null
    ? report.limitNotRetried(AI_LIMIT_RETRY_MAX_WAIT_MS / HOUR_MS)
    : report.limitRetried(fmtClock(limitRetry))
}

function closing(cycles: ReportedCycle[]): string[] {
  const { report } = t.aiReview
  const last = cycles.at(-1)
  if (!last || last.result.kind === 'skipped') return []
  const left = blockingOf(last.result)
  if (left === 0)
    return cycles.every(one => openOf(one) === 0) ? [report.passed(cycles.length)] : []
  return cycles.length >= MAX_AI_CYCLES
    ? [report.exhausted(MAX_AI_CYCLES, openOf(last) ?? left)]
    : []
}
