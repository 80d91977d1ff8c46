import { type CiVerdict, ciVerdict } from '../../shared/github/ci'
import type { CiCheck } from '../../shared/github/pull-requests'

/** What a look saw of a pull request's checks, and of which commit. */
export interface SeenChecks {
  headOid: string
  verdict: CiVerdict
  /** When a look first saw that (epoch ms). */
  since: number
}

/** A pull request as far as whoever watches its checks reads it. */
export interface CheckedPr {
  state: string
  headOid: string
  isTheirs?: boolean
  checks: CiCheck[]
}

/** Answers `last` itself, the look before, when it saw the same. */
export function seeChecks({ headOid, checks }: CheckedPr, last: SeenChecks | null): SeenChecks {
  const verdict = ciVerdict(checks)
  if (last?.headOid === headOid && last.verdict === verdict) return last
  return { headOid, verdict, since: Date.now() }
}
