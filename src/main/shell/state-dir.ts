import { chmodSync, existsSync } from 'node:fs'
import { join, resolve } from 'node:path'

/** The folder under which every file of the application lives, for as long as it runs. */
export function resolveStateDir(
  env: NodeJS.ProcessEnv,
  home: string,
  cwd = process.cwd(),
  exists: (path: string) => boolean = existsSync,
): string {
  const given = env.VANTREL_HOME?.trim() || env.QUORL_HOME?.trim()
  if (given) return resolve(cwd, given)
  const current = join(home, '.vantrel')
  // The folder's former name. It is used where it lies and never moved.
  const former = join(home, '.quorl')
  return !exists(current) && exists(former) ? former : current
}

/** Instructions lie here, and worktrees with copied secrets: other users of the machine stay out. */
export function closeStateDir(stateDir: string): void {
  try {
    chmodSync(stateDir, 0o700)
  } catch (error) {
    console.warn(`Could not close ${stateDir} to other users`, error)
  }
}
