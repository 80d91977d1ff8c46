import { defaultRunner, type GitRunner } from './git-runner'

/** Told in full: "origin/main" may also be a local branch or a tag, which git would prefer. */
export function tracking(ref: string): string {
  return `refs/remotes/${ref}`
}

/** The default branch as the remote was last asked for it. */
export const REMOTE_HEAD = tracking('origin/HEAD')

/** How a class puts small questions to git. */
export class GitReader {
  constructor(protected readonly run: GitRunner = defaultRunner) {}

  /**
   * The default branch as it was noted when the remote was last asked, with "origin/"; null without
   * such a note, or when its branch is gone.
   */
  async defaultBranchRef(repoPath: string): Promise<string | null> {
    const args = ['for-each-ref', '--format=%(symref)', REMOTE_HEAD]
    return (await this.ask(args, repoPath))?.replace(/^refs\/remotes\//, '') ?? null
  }

  async defaultBranch(repoPath: string): Promise<string | null> {
    return (await this.defaultBranchRef(repoPath))?.replace(/^origin\//, '') ?? null
  }

  protected headBranch(worktreePath: string): Promise<string | null> {
    return this.target('HEAD', 'refs/heads/', worktreePath)
  }

  /** Git's own short form isn't the name once a tag or another branch is called alike. */
  protected async target(ref: string, place: string, cwd: string): Promise<string | null> {
    const full = await this.ask(['symbolic-ref', ref], cwd)
    return full?.startsWith(place) ? full.slice(place.length) : null
  }

  /**
   * In one run of git, those of the refs that there are: the commit of each, and where a symbolic one
   * leads.
   */
  protected async refs(
    names: string[],
    cwd: string,
  ): Promise<Map<string, { commit: string; target: string }>> {
    const format = '--format=%(refname) %(objectname) %(symref)'
    const { stdout } = await this.run(['for-each-ref', format, ...names], cwd)
    // A name may hold any blank but the plain one.
    const rows = stdout.matchAll(/^([^ \n]+) (\w+) (.*)$/gm)
    return new Map(
      [...rows].map(([, name = '', commit = '', target = '']) => [name, { commit, target }]),
    )
  }

  protected async resolves(ref: string, cwd: string): Promise<boolean> {
    return (await this.run(['rev-parse', '--verify', '--quiet', ref], cwd)).code === 0
  }

  /** The answer of a command that prints one thing; null when it fails or prints nothing. */
  protected async ask(args: string[], cwd: string): Promise<string | null> {
    const run = await this.run(args, cwd)
    return (run.code === 0 && run.stdout.trim()) || null
  }
}
