/** The shell that the user works with. */
export function userShell(env: NodeJS.ProcessEnv = process.env): string {
  return env.SHELL?.trim() || '/bin/zsh'
}
