import { access } from 'node:fs/promises'
import { isElsewhere, repoKeyFromOrigin } from '../../shared/git/origin-key'
import { defaultRunner, quickRunner } from './git-runner'

/**
 * Null without an origin, and also when git can't tell; with `strict` that rejects, for those who
 * must not take the one for the other.
 */
export type OriginReader = (
  repoPath: string,
  options?: { strict?: boolean },
) => Promise<string | null>

/**
 * Reads a repository's origin key once for all the settings that are kept under it. A changed
 * `origin` is seen after a restart. `run` answers the remote's address, empty without an `origin`.
 *
 * `onGithub` is for those who ask GitHub with the key, which has no host: a repository that lies
 * elsewhere has none then. On GitHub that name may be a stranger's.
 */
export function createOriginReader({ run = originOf, onGithub = false } = {}): OriginReader {
  const known = new Map<string, string | null>()
  return async (repoPath, { strict = false } = {}) => {
    const cached = known.get(repoPath)
    if (cached !== undefined) return cached
    try {
      const address = await run(repoPath)
      const key = onGithub && isElsewhere(address) ? null : repoKeyFromOrigin(address)
      known.set(repoPath, key)
      return key
    } catch (error) {
      // Not remembered: the next call asks again.
      console.warn(`Could not read the origin of ${repoPath}`, error)
      if (strict) throw error
      return null
    }
  }
}

/** With this code git says that there is no such remote. */
const NO_REMOTE = 2

async function originOf(repoPath: string): Promise<string> {
  const args = ['remote', 'get-url', 'origin']
  let run = await quickRunner(args, repoPath)
  // On a busy machine git may be late. Taken for "no origin", that would start a session of a
  // linked repository under the default accounts.
  if (run.cut) run = await defaultRunner(args, repoPath)
  if (run.code === NO_REMOTE) return ''
  if (run.code !== 0) {
    // A clone that was moved says so itself; git would only say that it can't start there.
    await access(repoPath)
    throw new Error(run.stderr.trim() || `git: exit code ${run.code}`)
  }
  return run.stdout.trim()
}
