import { existsSync } from 'node:fs'
import { userInfo } from 'node:os'

/** The shell that the user works with. A program started by a service has no SHELL. */
export function userShell(env: NodeJS.ProcessEnv = process.env): string {
  const named = env.SHELL?.trim()
  if (named) return named
  return ['/bin/zsh', userInfo().shell].find(shell => shell && existsSync(shell)) ?? '/bin/sh'
}
