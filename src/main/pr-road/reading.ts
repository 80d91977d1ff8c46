import { failedNames, hasPassed, untilNextLook } from '../../shared/github/ci'
import { type SeenChecks, seeChecks } from '../github/check-look'
import type { GhClient, PrStatus } from '../github/gh-client'
import type { PrReviews } from '../github/pr-readers'

export type ReadingGh = Pick<GhClient, 'prStatus' | 'prReviews' | 'reviewBots' | 'behindBase'>

/** What the looks before leave to the next one. */
export interface Looked {
  last: SeenChecks | null
  /** The commit that the last fix was asked for. */
  faulty?: string
}

interface CheckLook {
  conflict: boolean
  /** Beside a conflict too: after a fix that didn't help they are all there is to go by. */
  checks: 'waiting' | 'red' | 'passed'
  failed: string[]
  /**
   * The look before saw the same. GitHub lists a slow check late, and a job that waits for others
   * only once they have passed.
   */
  sure: boolean
  /** Until the next look, when nothing else is to be done (ms). */
  wait: number
}

/** An open pull request as one look sees it. What isn't always needed is only asked for then. */
export interface OpenPr extends CheckLook {
  ended: null
  status: PrStatus
  /** How many commits its branch lacks of the base. */
  behind(base: string): Promise<number>
  /** "moved": somebody has pushed since the checks were read. */
  reviews(): Promise<PrReviews | 'moved'>
  /** Bots that usually review here, and haven't reviewed this commit. */
  missingBots(reviews: PrReviews): Promise<string[]>
}

/** Reads how a pull request is, for whoever carries it on. Rejects when GitHub doesn't answer. */
export async function readPr(
  gh: ReadingGh,
  repoPath: string,
  pr: number,
  looked: Looked,
): Promise<{ ended: 'MERGED' | 'CLOSED' } | OpenPr> {
  const status = await gh.prStatus(repoPath, pr)
  const { state, headOid } = status
  if (state === 'MERGED' || state === 'CLOSED') return { ended: state }
  if (state !== 'OPEN' || headOid === '') throw new Error(`gh: no state of PR #${pr}`)
  return {
    ended: null,
    status,
    ...lookAtChecks(status, looked),
    behind: base => gh.behindBase(repoPath, pr, base),
    async reviews() {
      const reviews = await gh.prReviews(repoPath, pr)
      return reviews.headOid === headOid ? reviews : 'moved'
    },
    async missingBots({ botReviews }) {
      const came = (bot: string) =>
        botReviews.some(({ login, commitOid }) => login === bot && commitOid === headOid)
      return (await gh.reviewBots(repoPath)).filter(bot => !came(bot))
    },
  }
}

function lookAtChecks(status: PrStatus, looked: Looked): CheckLook {
  const { mergeable, headOid, checks } = status
  const { last, faulty } = looked
  const seen = seeChecks(status, last)
  looked.last = seen
  const { verdict } = seen
  const sure = seen === last
  const look = { failed: failedNames(checks), sure, wait: untilNextLook(seen.since) }
  // Right after a push GitHub may still answer for the commit before it.
  if (last?.headOid !== headOid && faulty === headOid) {
    return { ...look, conflict: false, checks: 'waiting' }
  }
  const conflict = mergeable === 'CONFLICTING'
  if (verdict === 'pending' || (!conflict && mergeable !== 'MERGEABLE')) {
    return { ...look, conflict, checks: 'waiting' }
  }
  if (verdict === 'red') return { ...look, conflict, checks: 'red' }
  return { ...look, conflict, checks: hasPassed(verdict, sure) ? 'passed' : 'waiting' }
}
