import { asList, asRecord, asText } from '../read'
import { isAiReviewBody } from '../review/ai-review'
import type { CiCheck } from './pull-requests'

/** Where an open pull request stands, as the work board shows it. */
export interface PrStage {
  draft: boolean
  review: 'required' | 'approved' | 'changes' | null
  /** People whose latest say approves. */
  approvals: number
  /** How many approvals the base branch asks for; null when nobody told. */
  required: number | null
  /** People who reviewed or were asked to. */
  reviewers: number
  closes: number[]
  ci: 'red' | 'pending' | 'green' | null
}

const DECISIONS: Record<string, PrStage['review']> = {
  REVIEW_REQUIRED: 'required',
  APPROVED: 'approved',
  CHANGES_REQUESTED: 'changes',
}

const isBot = (login: string) => login.endsWith('[bot]')

/** Reads `gh pr view`; null for a pull request that isn't open. */
export function toPrStage(
  value: unknown,
  checks: CiCheck[],
  required: number | null,
): PrStage | null {
  const pr = asRecord(value)
  if (pr.state !== 'OPEN') return null
  const author = asText(asRecord(pr.author).login)
  const isPerson = (login: string) => login !== '' && !isBot(login) && login !== author

  const reviewed = new Set<string>()
  const latest = new Map<string, string>()
  for (const item of asList(pr.reviews)) {
    const review = asRecord(item)
    const login = asText(asRecord(review.author).login)
    if (!isPerson(login) || isAiReviewBody(asText(review.body))) continue
    reviewed.add(login)
    // A later comment doesn't take an approval back.
    if (review.state !== 'COMMENTED') latest.set(login, asText(review.state))
  }
  const reviewers = new Set(reviewed)
  for (const item of asList(pr.reviewRequests)) {
    const request = asRecord(item)
    const name = asText(request.login) || asText(request.slug) || asText(request.name)
    if (name !== '' && !isBot(name)) reviewers.add(name)
  }

  return {
    draft: pr.isDraft === true,
    review: DECISIONS[asText(pr.reviewDecision)] ?? null,
    approvals: [...latest.values()].filter(state => state === 'APPROVED').length,
    required,
    reviewers: reviewers.size,
    closes: asList(pr.closingIssuesReferences)
      .map(issue => asRecord(issue).number)
      .filter(number => typeof number === 'number'),
    ci: ciOf(checks),
  }
}

function ciOf(checks: CiCheck[]): PrStage['ci'] {
  if (checks.length === 0) return null
  if (checks.some(({ state }) => state === 'failure')) return 'red'
  return checks.some(({ state }) => state === 'pending') ? 'pending' : 'green'
}

/** The largest number of approvals that the rules of a branch ask for, or null when none does. */
export function requiredApprovals(rules: unknown): number | null {
  const counts = asList(rules)
    .map(asRecord)
    .filter(rule => rule.type === 'pull_request')
    .map(rule => asRecord(rule.parameters).required_approving_review_count)
    .filter(count => typeof count === 'number')
  return counts.length > 0 ? Math.max(...counts) : null
}
