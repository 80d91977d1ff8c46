import { type CiVerdict, ciVerdict } from '../../shared/github/ci'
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
