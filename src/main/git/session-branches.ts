import { branchOf, legacyBranchOf } from '../../shared/git/branches'
import { GitReader } from './git-reader'
import type { GitRun } from './git-runner'

/**
 * Which branch holds the work of a session. It begins on one that has the session's name, and
 * `claude` may rename that one, switch to another, or stand on none.
 */
export class SessionBranches extends GitReader {
  exists(repoPath: string, branch: string): Promise<boolean> {
    return this.resolves(`refs/heads/${branch}`, repoPath)
  }

  /** The branch the session was given, whatever it is called now. */
  async given(repoPath: string, name: string): Promise<string> {
    const own = await this.own(repoPath, name)
    return own ?? (await this.newNameOf(repoPath, branchOf(name))) ?? branchOf(name)
  }

  /** The branch the session was given, while it still has that name. */
  async own(repoPath: string, name: string): Promise<string | null> {
    for (const branch of [branchOf(name), legacyBranchOf(name)]) {
      if (await this.exists(repoPath, branch)) return branch
    }
    return null
  }

  /** The branch, if it is the session's own under a new name; never one it only switched to. */
  async renamedOwn(repoPath: string, name: string, branch: string): Promise<string | null> {
    const log = await this.reflog(repoPath, branch)
    const renamed = [branchOf(name), legacyBranchOf(name)].some(own =>
      log.some(line => line.includes(`renamed refs/heads/${own} to`)),
    )
    return renamed ? branch : null
  }

  /** What a branch that was renamed is called now. */
  async newNameOf(repoPath: string, branch: string): Promise<string | null> {
    const renamed = `--grep-reflog=renamed refs/heads/${branch} to`
    const args = ['log', '--walk-reflogs', '--branches', renamed, '--max-count=1', '--format=%gD']
    const entry = await this.ask(args, repoPath)
    return entry?.replace(/@\{.*$/s, '').replace(/^refs\/heads\//, '') ?? null
  }

  /**
   * Commits made on no branch would go with the worktree. Those that go on from the session's
   * branch join it. Others, as of a rebase in the middle, get a branch, which is answered.
   */
  async keepDetached(repoPath: string, path: string, branch: string): Promise<string | null> {
    const goesOn =
      !(await this.exists(repoPath, branch)) ||
      (await this.run(['merge-base', '--is-ancestor', `refs/heads/${branch}`, 'HEAD'], path))
        .code === 0
    // Git refuses while a worktree stands on the branch, or is rebasing it.
    if (goesOn && (await this.run(['branch', '--force', branch, 'HEAD'], path)).code === 0) {
      return null
    }
    const refs = ['refs/heads', 'refs/remotes', 'refs/tags']
    const isKept = await this.ask(['for-each-ref', '--count=1', '--contains=HEAD', ...refs], path)
    if (isKept !== null) return null
    const loose = `${branch}-${await this.ask(['rev-parse', '--short', 'HEAD'], path)}`
    const made = await this.run(['branch', '--no-track', loose, 'HEAD'], path)
    return made.code === 0 ? loose : null
  }

  /**
   * Deletes the branch of a broken-off start, and answers whether it did. A kept branch of that name
   * has a history, or commits that are nowhere else.
   */
  async dropUntouched(repoPath: string, branch: string): Promise<boolean> {
    if (!(await this.isNew(repoPath, branch))) return false
    const others = [`--exclude=${branch}`, '--branches', '--remotes', '--tags']
    const args = ['rev-list', '--max-count=1', `refs/heads/${branch}`, '--not', ...others]
    const own = await this.run(args, repoPath)
    if (own.code !== 0 || own.stdout !== '') return false
    return (await this.drop(repoPath, branch)).code === 0
  }

  async isNew(cwd: string, branch: string): Promise<boolean> {
    const log = await this.reflog(cwd, branch)
    return log.length === 1 && log[0]!.startsWith('branch: Created from')
  }

  private async reflog(repoPath: string, branch: string): Promise<string[]> {
    const args = ['reflog', 'show', '--format=%gs', `refs/heads/${branch}`, '--']
    const run = await this.run(args, repoPath)
    // A line may be empty: a commit that was put on the branch without a word.
    return run.code === 0 ? run.stdout.split('\n').slice(0, -1) : []
  }

  drop(repoPath: string, branch: string): Promise<GitRun> {
    return this.run(['branch', '-D', '--', branch], repoPath)
  }
}
