import { readOutput } from './read-output'
import { userShell } from './user-shell'

/** Start-up files print greetings around the value. */
const MARK = '__QUORL_PATH__'
const SCRIPT = `printf %s "${MARK}"; printenv PATH; printf %s "${MARK}"`
const TIMEOUT_MS = 3000
const MAX_BYTES = 1_048_576

/**
 * The PATH that the user's login shell builds, or null. The shell must be interactive: that is
 * where most people extend it.
 */
async function loginShellPath(env: NodeJS.ProcessEnv = process.env): Promise<string | null> {
  const { stdout } = await readOutput(userShell(env), ['-ilc', SCRIPT], {
    env,
    timeoutMs: TIMEOUT_MS,
    maxBytes: MAX_BYTES,
  })
  return parseShellPath(stdout)
}

export function parseShellPath(stdout: string): string | null {
  const [, path, after] = stdout.split(MARK)
  // A shell that was killed half-way never printed the second mark.
  return after === undefined ? null : path?.trim() || null
}

/**
 * An application started from the Finder has only the system's PATH, where `git` is found but
 * `claude` isn't. Never rejects.
 */
export async function borrowLoginPath(env: NodeJS.ProcessEnv = process.env): Promise<void> {
  const path = await loginShellPath(env)
  if (path) env.PATH = env.PATH ? `${path}:${env.PATH}` : path
  else console.warn('Could not read the PATH of the login shell, commands may not be found')
}
