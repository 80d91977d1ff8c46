import { parseGithubLink, repoKeyOf } from '../../../shared/github/links'
import type { SessionRecord } from '../../../shared/session/record'
import type { OriginReader } from '../../git/origin-reader'
import type { WorktreeManager } from '../../git/worktree-manager'
import { isLimitSpent, untilNextTry } from '../lost-way'
import type { SessionPrs } from '../session-prs'
import type { PrShotStore } from './pr-shot-store'
import { worktreeShots } from './shot-files'

interface ShotKeeperDeps {
  store: PrShotStore
  originKeyOf: OriginReader
  prs: Pick<SessionPrs, 'open'>
  worktrees: Pick<WorktreeManager, 'standsAt'>
}

/**
 * Copies a session's pictures for its open pull request, when they show just what was pushed. It
 * never rejects: a removal waits for it.
 */
export function createShotKeeper({ store, originKeyOf, prs, worktrees }: ShotKeeperDeps) {
  const later = new Map<string, NodeJS.Timeout>()
  return async function keep(record: SessionRecord): Promise<void> {
    const { id, worktreePath, repoPath } = record
    clearTimeout(later.get(id))
    later.delete(id)
    if (worktreePath === null) return
    try {
      // Most turns end without any, and GitHub needn't be asked.
      const { pairs, reason } = await worktreeShots(worktreePath)
      if (pairs.length === 0 && reason === null) return
      const origin = await originKeyOf(repoPath)
      if (origin === null) return
      const [pr] = await prs.open(record)
      if (!pr || !(await worktrees.standsAt(worktreePath, pr.headOid))) return
      // Made in a clone of a fork, it stands in another repository than its `origin`.
      const link = pr.isCrossRepository ? parseGithubLink(pr.url) : null
      await store.keep(link ? repoKeyOf(link) : origin, pr.number, worktreePath)
    } catch (error) {
      if (isLimitSpent(error)) {
        later.set(id, setTimeout(() => void keep(record), untilNextTry(error)).unref())
      }
      console.warn(`Could not keep the screenshots of session ${id}`, error)
    }
  }
}
