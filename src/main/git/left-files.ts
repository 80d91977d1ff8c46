import type { GitRunner } from './git-runner'

/** Known by its words: whoever brings the worktree back makes loose files of it again. */
const MARK = 'Files left uncommitted when the session was removed'

/**
 * Answers whether nothing is left loose. `except`: the worktrees inside, which have branches of their
 * own. Of any other repository in there, a commit would hold no more than its name.
 */
export async function commitLeft(
  run: GitRunner,
  worktreePath: string,
  except: string[],
): Promise<boolean> {
  // One without the other side would pass that off as this session's work.
  const merge = ['rev-parse', '--quiet', '--verify', 'MERGE_HEAD']
  if ((await run(merge, worktreePath)).code === 0) return false
  const all = ['--', ':/', ...except.map(place => `:(exclude,top,literal)${place}`)]
  const list = ['ls-files', '-z', '--others', '--exclude-standard']
  const found = await run([...list, ...all], worktreePath)
  if (found.code !== 0 || found.stdout.split('\0').some(name => name.endsWith('/'))) return false
  const added = await run(['add', '--all', ...all], worktreePath)
  // Nobody reads this commit, and it is never pushed. A hook might change its words.
  const plainly = ['-c', 'core.hooksPath=/dev/null', '-c', 'commit.gpgSign=false']
  const commit = [...plainly, 'commit', '--quiet', '-m', MARK]
  return added.code === 0 && (await run(commit, worktreePath)).code === 0
}

export async function loosenLeft(run: GitRunner, worktreePath: string): Promise<void> {
  const newest = await run(['log', '-1', '--format=%s'], worktreePath)
  if (newest.code !== 0 || newest.stdout.trim() !== MARK) return
  const back = await run(['reset', '--quiet', 'HEAD~'], worktreePath)
  if (back.code !== 0) console.warn(`The files left in ${worktreePath} stay committed`, back.stderr)
}
