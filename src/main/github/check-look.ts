import {
  type CiVerdict,
  ciVerdict,
  failedNames,
  hasPassed,
  untilNextLook,
} from '../../shared/github/ci'
import type { PrStatus } from './gh-client'

/** What a look saw of a pull request's checks, and of which commit. */
export interface SeenChecks {
  headOid: string
  verdict: CiVerdict
  /** When a look first saw that (epoch ms). */
  since: number
}

/** Answers `last` itself, the look before, when it saw the same. */
export function seeChecks(
  { headOid, checks }: Pick<PrStatus, 'headOid' | 'checks'>,
  last: SeenChecks | null,
): SeenChecks {
  const verdict = ciVerdict(checks)
  if (last?.headOid === headOid && last.verdict === verdict) return last
  return { headOid, verdict, since: Date.now() }
}

interface CheckLook {
  seen: SeenChecks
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

/** How a pull request ended; null while it is open. Rejects what says neither. */
export function endOf({ state, headOid }: PrStatus, pr: number): 'MERGED' | 'CLOSED' | null {
  if (state === 'MERGED' || state === 'CLOSED') return state
  if (state !== 'OPEN' || headOid === '') throw new Error(`gh: no state of PR #${pr}`)
  return null
}

/** `faulty` is the commit that the last fix was asked for. */
export function lookAtChecks(
  status: PrStatus,
  last: SeenChecks | null,
  faulty: string | undefined,
): CheckLook {
  const { mergeable, headOid, checks } = status
  const seen = seeChecks(status, last)
  const { verdict } = seen
  const sure = seen === last
  const look = { seen, failed: failedNames(checks), sure, wait: untilNextLook(seen.since) }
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
