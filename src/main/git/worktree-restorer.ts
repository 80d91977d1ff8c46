import { existsSync } from 'node:fs'
import { t } from '../../shared/i18n'
import { type Refusal, refuse } from '../../shared/result'
import type { GitRunner } from './git-runner'
import { loosenLeft } from './left-files'
import type { SessionBranches } from './session-branches'
import { returnSubmodules } from './submodules'
import { keepBeside, stateOf } from './worktree-folder'
import { sameWorktree } from './worktree-list'
import type { WorktreePlacer } from './worktree-placer'

/** What is known of a removed worktree beside its branch. */
export interface KeptWork {
  /** The commit that the branch stood on. */
  tip?: string
  /** The folder stays where it is: its clone doesn't know it, so its files are all that is left. */
  keepsFolder?: true
}

export type RestoredWorktree =
  | {
      ok: true
      path: string
      notices: string[]
      /** Nothing was made: the folder had stayed, with all that git ignores. */
      asItWas?: true
    }
  | Refusal

/** Makes the worktrees of removed sessions again. Its caller holds the clone's lane. */
export class WorktreeRestorer {
  constructor(
    private readonly branches: SessionBranches,
    private readonly placer: WorktreePlacer,
    private readonly run: GitRunner,
  ) {}

  async restore(
    repoPath: string,
    name: string,
    path: string,
    keptBranch: string,
    { tip, keepsFolder }: KeptWork,
  ): Promise<RestoredWorktree> {
    if (keepsFolder && (await stateOf(path)) === 'worktree') {
      return { ok: true, path, notices: [], asItWas: true }
    }
    const branch =
      (await this.branches.now(repoPath, name, path, keptBranch)) ??
      (await this.branches.again(repoPath, keptBranch, tip))
    if (branch === null) {
      const { branchMissing, noRepository } = t.session.worktree
      return refuse(existsSync(repoPath) ? branchMissing(keptBranch) : noRepository(repoPath))
    }
    await this.placer.clearDead(repoPath, path, branch)
    const found = await stateOf(path)
    const listed = found === 'worktree' ? await this.branches.registration(repoPath, path) : null
    let notices: string[] = []
    if (listed?.branch !== branch) {
      const inTheWay = found === 'other' ? await keepBeside(path) : null
      const added = await this.placer.add(repoPath, path, ['--', path, branch])
      if (!added.whole) {
        if (found === 'none' || inTheWay) await this.placer.clear(repoPath, path)
        await inTheWay?.putBack()
        const { branchElsewhere, restoreFailed } = t.session.worktree
        const holder = (await this.branches.worktrees(repoPath)).find(
          tree => tree.branch === branch && !sameWorktree(tree.path, path),
        )
        return refuse(holder ? branchElsewhere(branch, holder.path) : restoreFailed(added.words))
      }
      notices = added.notices
      if (inTheWay) notices.push(t.session.worktree.movedAside(inTheWay.place))
    }
    await returnSubmodules(repoPath, path).catch(error => {
      console.warn(`Could not bring the submodules of ${path} back`, error)
    })
    await loosenLeft(this.run, path)
    return { ok: true, path, notices }
  }

  /** Takes away what an interrupted restore made, and nothing else. */
  async clear(repoPath: string, name: string, path: string, branch: string): Promise<void> {
    const found = await stateOf(path)
    if (found === 'unfinished') await this.placer.clear(repoPath, path)
    if (found !== 'worktree') return
    const listed = await this.branches.registration(repoPath, path)
    const restored = await this.branches.now(repoPath, name, path, branch)
    if (restored !== null && listed?.branch === restored) await this.placer.takeAway(repoPath, path)
  }
}
