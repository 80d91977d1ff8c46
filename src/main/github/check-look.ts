import { type CiVerdict, ciVerdict } from '../../shared/github/ci'
import type { CiCheck } from '../../shared/github/pull-requests'

/** What a look saw of a pull request's checks, and of which commit. */
export interface SeenChecks {
  headOid: string
  verdict: CiVerdict
  /** When a look first saw that (epoch ms). */
  since: number
  /** When a look first saw the commit (epoch ms). */
  pushedAt: number
}

/** A pull request as far as whoever watches its checks reads it. */
export interface CheckedPr {
  state: string
  headOid: string
  checks: CiCheck[]
}

/** Answers `last` itself, the look before, when it saw the same. */
export function seeChecks({ headOid, checks }: CheckedPr, last: SeenChecks | null): SeenChecks {
  const verdict = ciVerdict(checks)
  const isSame = last?.headOid === headOid
  if (isSame && last.verdict === verdict) return last
  const since = Date.now()
  return { headOid, verdict, since, pushedAt: isSame ? last.pushedAt : since }
}
