import { BRANCH_PREFIXES, branchOf } from '../git/branches'

/**
 * Which session made a pull request, by the branch it came from. The branch a session is on says
 * more than its name, which only gave the branch it began with.
 */
export function pickPrSession<T extends { name: string; branch: string | null }>(
  candidates: T[],
  headRef: string,
): T | null {
  if (headRef === '') return null
  return (
    candidates.find(({ branch }) => branch === headRef) ??
    candidates.find(({ name }) => BRANCH_PREFIXES.some(prefix => prefix + name === headRef)) ??
    candidates.find(({ name }) => headRef.startsWith(`${branchOf(name)}-`)) ??
    null
  )
}
