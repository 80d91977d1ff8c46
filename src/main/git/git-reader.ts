import { defaultRunner, type GitRunner } from './git-runner'

/** How a class puts small questions to git. */
export class GitReader {
  constructor(protected readonly run: GitRunner = defaultRunner) {}

  protected headBranch(worktreePath: string): Promise<string | null> {
    return this.target('HEAD', 'refs/heads/', worktreePath)
  }

  /** Git's own short form isn't the name once a tag or another branch is called alike. */
  protected async target(ref: string, place: string, cwd: string): Promise<string | null> {
    const full = await this.ask(['symbolic-ref', ref], cwd)
    return full?.startsWith(place) ? full.slice(place.length) : null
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
