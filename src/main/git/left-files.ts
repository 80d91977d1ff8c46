import type { GitRunner } from './git-runner'

/** Known by its words: whoever brings the worktree back makes loose files of it again. */
const MARK = 'Files left uncommitted when the session was removed'

/** Without hooks: nobody reads this commit, and it is never pushed. Answers whether nothing is left loose. */
export async function commitLeft(run: GitRunner, worktreePath: string): Promise<boolean> {
  const added = await run(['add', '--all'], worktreePath)
  const commit = ['-c', 'commit.gpgSign=false', 'commit', '--quiet', '--no-verify', '-m', MARK]
  return added.code === 0 && (await run(commit, worktreePath)).code === 0
}

export async function loosenLeft(run: GitRunner, worktreePath: string): Promise<void> {
  const newest = await run(['log', '-1', '--format=%s'], worktreePath)
  if (newest.code !== 0 || newest.stdout.trim() !== MARK) return
  const back = await run(['reset', '--quiet', 'HEAD~'], worktreePath)
  if (back.code !== 0) console.warn(`The files left in ${worktreePath} stay committed`, back.stderr)
}
