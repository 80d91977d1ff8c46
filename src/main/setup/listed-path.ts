import { homedir } from 'node:os'
import { join, relative } from 'node:path'
import { normalizeRepoSetup, type RepoSetup } from '../../shared/setup/repo-setup'

/** Whoever copies a path from a terminal or the Finder names the clone, too. */
export function withinClone(repoPath: string, setup: RepoSetup): RepoSetup {
  const files = setup.files.map(path => {
    const whole = join(path.replace(/^~(?=\/)/, homedir()))
    return whole.startsWith(join(repoPath, '/')) ? relative(repoPath, whole) || path : path
  })
  return normalizeRepoSetup({ ...setup, files })
}
