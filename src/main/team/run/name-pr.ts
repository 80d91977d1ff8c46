import { t } from '../../../shared/i18n'
import type { GhClient, PrRef } from '../../github/gh-client'
import { headingOf } from '../../session/runtime'
import type { MemberRun, NamedPr } from './member-run'

export type Naming = { ok: true; named: NamedPr } | { ok: false; refusal: string }

interface NamingDeps {
  gh: Pick<GhClient, 'prRef'>
  /** "owner/repo" of a clone in small letters; null when its origin names none. */
  originKeyOf(repoPath: string): Promise<string | null>
  branchOf(run: MemberRun): Promise<string | null>
}

/** A branch that may stand in a command line as it is; null for any other. */
export function branchForCommand(branch: string): string | null {
  return /^[\w./][\w./-]*$/.test(branch) ? branch : null
}

/**
 * Whether a pull request can be handed to a member. `others` are the runs of the same repository
 * that carry one now. Without an answer of GitHub it is taken on trust, and read when the work ends.
 */
export async function namePr(
  { gh, originKeyOf, branchOf }: NamingDeps,
  repoPath: string,
  { number, repo }: { number: number; repo: string | null },
  others: MemberRun[],
): Promise<Naming> {
  const { refused } = t.prompt.team
  const no = (refusal: string) => ({ ok: false as const, refusal })
  const isOther = (own: string | null) => own && repo?.toLowerCase() !== own.toLowerCase()
  let found: PrRef | null = null
  let verified = true
  try {
    found = await gh.prRef(repoPath, number)
  } catch (error) {
    console.warn(`Could not ask GitHub for PR #${number}`, error)
    verified = false
  }
  if (verified && !found) return no(refused.prMissing(number))
  // Else the member would work on whatever has the same number here.
  if (repo !== null && isOther(found?.repo || (await originKeyOf(repoPath)))) {
    return no(refused.prOtherRepo(number, repo))
  }
  if (found && found.state !== 'OPEN') return no(refused.prNotOpen(number, found.state))
  if (found?.fork) return no(refused.prFork(number))
  const head = found?.headRefName || null
  for (const run of others) {
    const { record, member } = run
    const carries =
      record.pr === number ||
      member.record.namedPr?.number === number ||
      (head !== null && (await branchOf(run)) === head)
    if (carries) return no(refused.prBusy(number, headingOf(member)))
  }
  return { ok: true, named: { number, head: head && branchForCommand(head), verified } }
}
