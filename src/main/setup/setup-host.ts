import { t } from '../../shared/i18n'
import type { Variables } from '../driver/types'
import { createGitRunner } from '../git/git-runner'
import { copyPath } from './copy-path'
import { runCommand, type SetupExecResult } from './run-command'

export interface IgnoreVerdict {
  ignored: boolean
  error?: string
}

/** What a setup does to processes and files. */
export interface RepoSetupHost {
  /** Never fails. */
  exec(
    command: string,
    cwd: string,
    signal: AbortSignal,
    env: Variables | undefined,
    onLine: (line: string) => void,
  ): Promise<SetupExecResult>
  /** Whether git ignores a path of the main clone. Never fails. */
  ignored(repoPath: string, relPath: string): Promise<IgnoreVerdict>
  /** Rejects when the copy fails or is aborted. */
  copy(from: string, to: string, signal: AbortSignal): Promise<'copied' | 'missing'>
}

const runGit = createGitRunner(1024 * 1024)

export const defaultHost: RepoSetupHost = {
  exec: runCommand,
  async ignored(repoPath, relPath) {
    const run = await runGit(['check-ignore', '-q', '--', relPath], repoPath)
    if (run.code === 0) return { ignored: true }
    // A run that was ended at its limit has this code, too.
    if (run.code === 1 && !run.cut) return { ignored: false }
    const error = run.stderr.trim() || t.session.repoSetup.checkIgnoreFailed(run.code)
    return { ignored: false, error }
  },
  copy: copyPath,
}
