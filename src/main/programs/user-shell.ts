import { existsSync } from 'node:fs'

/** The shell that the user works with. A program started by a service has no SHELL. */
export function userShell(env: NodeJS.ProcessEnv = process.env): string {
  const named = env.SHELL?.trim()
  return named || (['/bin/zsh', '/bin/bash'].find(existsSync) ?? '/bin/sh')
}
