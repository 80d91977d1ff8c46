import type { TrashEntry } from '../../shared/trash'
import { countOwnCommits } from '../git/own-commits'

/**
 * A later session went on with this one's branch, and waits in the trash to be restored on it. `going`:
 * the sessions that are deleted together.
 */
export function isNeeded(
  { purgeBranch, record }: TrashEntry,
  all: TrashEntry[],
  going: string[] = [record.id],
): boolean {
  return all.some(
    other =>
      other.branch === purgeBranch &&
      other.record.repoPath === record.repoPath &&
      !going.includes(other.record.id),
  )
}

/**
 * How many commits are on no other branch than those that are deleted with these sessions. Null when
 * git can't tell of one of their repositories.
 */
export async function commitsGoingWith(
  all: TrashEntry[],
  sessionIds: string[],
): Promise<number | null> {
  const branches = new Map<string, Set<string>>()
  for (const entry of all) {
    const { record, purgeBranch } = entry
    if (!sessionIds.includes(record.id) || purgeBranch === null) continue
    if (isNeeded(entry, all, sessionIds)) continue
    const { repoPath } = record
    branches.set(repoPath, (branches.get(repoPath) ?? new Set()).add(purgeBranch))
  }
  const counts = await Promise.all(
    Array.from(branches, ([repoPath, names]) => countOwnCommits(repoPath, [...names])),
  )
  return counts.reduce((sum, count) => (sum === null || count === null ? null : sum + count), 0)
}
