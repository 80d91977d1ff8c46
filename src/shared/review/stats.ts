import { t } from '../i18n'
import { repoLabel } from '../repos'
import type { OutcomeCounts } from '../team/member-run'
import { isBlocking, ruleOfSeat } from './findings'
import type { LoggedFinding, Outcome, ReviewEntry } from './log-entry'
import { LENSES } from './prompts'
import { seatName } from './report'

export function countOutcomes(outcomes: (Outcome | null)[]): OutcomeCounts {
  const counts = { fixed: 0, reasoned: 0, left: 0, unknown: 0 }
  for (const outcome of outcomes) counts[outcome ?? 'unknown']++
  return counts
}

/** The whole reply of `vantrel review-stats`. */
export function reviewStats(entries: ReviewEntry[]): string {
  const { stats } = t.aiReview
  if (entries.length === 0) return stats.empty
  const blocking = entries.flatMap(({ repoPath, findings }) =>
    findings.filter(isBlocking).map(finding => ({ ...finding, repo: repoLabel(repoPath) })),
  )
  const seats = blocking.flatMap(({ seat }) => (seat && ruleOfSeat(seat) !== null ? seat : []))
  const nobodys = blocking.filter(({ seat }) => seat === null)
  const repos = [...new Set(blocking.map(({ repo }) => repo))].sort()
  return [
    stats.head(entries.length),
    stats.byLens,
    ...[...LENSES, ...[...new Set(seats)].sort()].map(seat =>
      row(
        seatName(seat),
        blocking.filter(finding => finding.seat === seat),
      ),
    ),
    ...(nobodys.length > 0 ? [row(stats.noLens, nobodys)] : []),
    stats.byRepo,
    ...repos.map(repo =>
      row(
        repo,
        blocking.filter(finding => finding.repo === repo),
      ),
    ),
    ...(repos.length === 0 ? [stats.noBlocking] : []),
    verifierLine(entries),
    stats.emptyReviews(
      entries.filter(({ findings }) => findings.length === 0).length,
      entries.length,
    ),
  ].join('\n')
}

function row(label: string, findings: LoggedFinding[]): string {
  const counts = countOutcomes(findings.map(({ outcome }) => outcome))
  const { fixed, reasoned, left } = counts
  const known = fixed + reasoned + left
  const rate = known === 0 ? null : Math.round((fixed / known) * 100)
  return t.aiReview.stats.row(label, findings.length, counts, rate)
}

function verifierLine(entries: ReviewEntry[]): string {
  const { stats } = t.aiReview
  const sum = (of: (entry: ReviewEntry) => number) =>
    entries.reduce((total, entry) => total + of(entry), 0)
  const candidates = sum(entry => entry.candidates)
  if (candidates === 0) return stats.noCandidates
  const dropped = sum(one => Math.max(0, one.candidates - one.kept - one.truncated))
  const truncated = sum(entry => entry.truncated)
  const line = stats.dropped(candidates, dropped, Math.round((dropped / candidates) * 100))
  return truncated > 0 ? line + stats.truncated(truncated) : line
}
