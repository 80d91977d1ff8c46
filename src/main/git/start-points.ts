import { elapsedSince } from '../../shared/elapsed-since'
import { t } from '../../shared/i18n'
import { GitReader, tracking } from './git-reader'
import type { GitRunner } from './git-runner'
import type { Remote } from './remote'

/** Where a new session's branch begins. */
export class StartPoints extends GitReader {
  constructor(
    run: GitRunner,
    private readonly remote: Remote,
  ) {
    super(run)
  }

  /** A remote that can't be asked doesn't stop a start: what was fetched last still serves. */
  async of(
    repoPath: string,
    baseBranch: string | null,
  ): Promise<{ start: string; notices: string[] }> {
    const hasRemote = (await this.ask(['remote', 'get-url', 'origin'], repoPath)) !== null
    const brought = hasRemote ? await this.remote.bring(repoPath, baseBranch) : null
    const reason = brought?.ok === false ? brought.reason : null
    const start = (brought?.ok && brought.start) || (await this.lastKnown(repoPath, baseBranch))
    // The default branch never stands in: the session would start where nobody chose to. Nor does what
    // is left here of a branch that the remote has no more.
    const isGone = brought?.ok === true && brought.start === null
    if (baseBranch && (isGone || !(await this.resolves(`${start}^{commit}`, repoPath)))) {
      const { baseMissing } = t.session.worktree
      throw new Error(baseMissing(baseBranch) + (reason === null ? '' : ` (${reason})`))
    }
    const notices = reason === null ? [] : [await this.behindNotice(repoPath, start, reason)]
    return { start, notices }
  }

  private async lastKnown(repoPath: string, branch: string | null): Promise<string> {
    const ref = branch ? `origin/${branch}` : await this.defaultBranchRef(repoPath)
    return ref ? tracking(ref) : ((await this.ask(['symbolic-ref', 'HEAD'], repoPath)) ?? 'HEAD')
  }

  private async behindNotice(repoPath: string, start: string, reason: string): Promise<string> {
    const args = ['log', '--max-count=1', '--no-show-signature', '--format=%h %ct', start, '--']
    const [commit = '', seconds] = (await this.ask(args, repoPath))?.split(' ') ?? []
    const age = elapsedSince(Math.max(0, Math.floor((Date.now() / 1000 - Number(seconds)) / 60)))
    return t.session.worktree.fetchFailed(reason, commit, age)
  }
}
