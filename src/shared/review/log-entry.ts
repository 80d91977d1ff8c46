import { asList, asName, asNumber, asRecord, asText, asWhole, isOneOf } from '../read'
import { isAiSeat } from './ai-review'
import type { Severity } from './findings'

const OUTCOMES = ['fixed', 'reasoned', 'left', 'unknown'] as const
export type Outcome = (typeof OUTCOMES)[number]

export interface LoggedFinding {
  /** Null when nobody knows who raised it. */
  seat: string | null
  severity: Severity
  path: string | null
  line: number | null
  body: string
  /** Null for what wasn't posted. */
  threadId: string | null
  /** Null until somebody looked what became of it. */
  outcome: Outcome | null
}

/** One review that ran. */
export interface ReviewEntry {
  repoPath: string
  pr: number
  commit: string
  at: number
  /** What the seats raised, what was left of it, and what was left but too much. */
  candidates: number
  kept: number
  truncated: number
  findings: LoggedFinding[]
}

export function readReviewEntry(value: unknown): ReviewEntry | null {
  const stored = asRecord(value)
  const [repoPath, commit] = [asName(stored.repoPath), asName(stored.commit)]
  const pr = asWhole(stored.pr, 1)
  const at = asNumber(stored.at)
  if (!repoPath || !commit || pr === null || at === null) return null
  return {
    repoPath,
    pr,
    commit,
    at,
    candidates: asWhole(stored.candidates, 0) ?? 0,
    kept: asWhole(stored.kept, 0) ?? 0,
    truncated: asWhole(stored.truncated, 0) ?? 0,
    findings: asList(stored.findings).flatMap(item => {
      const { seat, severity, path, line, body, threadId, outcome } = asRecord(item)
      if (severity !== 'blocking' && severity !== 'nit') return []
      return {
        severity,
        path: asName(path),
        line: asWhole(line, 1),
        body: asText(body),
        seat: isAiSeat(seat) ? seat : null,
        threadId: asName(threadId),
        outcome: isOneOf(OUTCOMES, outcome) ? outcome : null,
      }
    }),
  }
}
