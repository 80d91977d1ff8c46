import { createRequire } from 'node:module'

export interface TerminalSpawnOptions {
  cwd: string
  cols: number
  rows: number
  /** All of it: nothing else is inherited. */
  env: Record<string, string>
  shell: string
}

/** One shell on a pseudo-terminal. */
export interface TerminalProcess {
  readonly pid: number
  write(text: string): void
  resize(cols: number, rows: number): void
  /** Holds the shell's output back. */
  pause(): void
  resume(): void
  onData(listener: (chunk: string) => void): void
  onExit(listener: (end: { exitCode: number }) => void): void
  /** Ends the shell and what was started in it. */
  killTree(): void
}

/** Throws when the shell can't be started. */
export type PtySpawner = (options: TerminalSpawnOptions) => TerminalProcess

/** As much of the library as is used; its own types lack `destroy`. */
interface Pty extends Omit<TerminalProcess, 'killTree'> {
  destroy?(): void
  kill(signal: string): void
}

interface PtyLibrary {
  spawn(
    file: string,
    args: string[],
    options: Omit<TerminalSpawnOptions, 'shell'> & { name: string },
  ): Pty
}

/** Without the library, which is optional and native, every opening says what is missing. */
export function createPtySpawner(): PtySpawner {
  return ({ shell, ...options }) => {
    const library = createRequire(import.meta.url)('node-pty') as PtyLibrary
    // The library writes the name over the shell's TERM, which a repository may have set.
    const name = options.env.TERM ?? 'xterm-256color'
    const pty = library.spawn(shell, ['-l'], { name, ...options })
    return {
      pid: pty.pid,
      write: text => pty.write(text),
      resize: (cols, rows) => {
        try {
          pty.resize(cols, rows)
        } catch {
          // The shell has ended, and its exit is about to be reported.
        }
      },
      pause: () => pty.pause(),
      resume: () => pty.resume(),
      onData: listener => pty.onData(listener),
      onExit: listener => pty.onExit(listener),
      killTree: () => killProcessTree(pty.pid, pty),
    }
  }
}

/** A development server that was left in the shell would otherwise hold the worktree. */
export function killProcessTree(pid: number, pty: Pick<Pty, 'destroy' | 'kill'>): void {
  try {
    process.kill(-pid, 'SIGHUP')
  } catch {
    // Closing the terminal hangs the shell up as well.
  }
  if (pty.destroy) pty.destroy()
  else pty.kill('SIGHUP')
}
