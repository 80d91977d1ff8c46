import { join } from 'node:path'
import { afterEach, beforeEach, vi } from 'vitest'
import { setLocale } from '../../shared/i18n'
import { git, makeTestRepo, type TestRepo } from './test-repo'
import { WorktreeManager } from './worktree-manager'
import { repoDirOf } from './worktree-places'

/** A clone for each test of the file that imports this, and the manager of its worktrees. */
export let it: TestRepo
export let manager: WorktreeManager

beforeEach(() => {
  setLocale('en')
  vi.spyOn(console, 'log').mockImplementation(() => {})
  it = makeTestRepo()
  manager = new WorktreeManager(it.root)
})
afterEach(() => it.dispose())

export const branches = () => git(it.repo, 'branch', '--format=%(refname:short)').split('\n')
export const deleteBranch = async (branch: string) => {
  const tip = branches().includes(branch) ? git(it.repo, 'rev-parse', branch) : ''
  return manager.deleteBranch(it.repo, branch, { tip, removedAt: '' })
}
export const placeOf = (name: string) => join(it.root, repoDirOf(it.repo), name)
