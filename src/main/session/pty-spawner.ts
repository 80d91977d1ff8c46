import { writeSync } from 'node:fs'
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
interface Pty extends Omit<TerminalProcess, 'killTree' | 'write'> {
  readonly fd: number
  /** Destroyed in the moment in which `fd` is closed; the events about it come later. */
  readonly _socket?: { readonly destroyed: boolean }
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
    const input = inputOf(pty)
    return {
      pid: pty.pid,
      write: input.write,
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
      killTree: () => {
        input.close()
        killProcessTree(pty.pid, pty)
      },
    }
  }
}

/** How soon a program that didn't take all of its input is tried again. */
const RETRY_MS = 3

/**
 * The library itself writes on after the terminal was closed: the rest of a paste would go into
 * whichever file has its number by then. Here nothing can come between the question and the write.
 */
function inputOf(pty: Pick<Pty, 'fd' | '_socket'>): { write(text: string): void; close(): void } {
  let waiting = Buffer.alloc(0)
  let timer: NodeJS.Timeout | undefined
  let closed = false
  const flush = () => {
    timer = undefined
    while (waiting.length > 0) {
      if (closed || pty._socket?.destroyed) return
      try {
        waiting = waiting.subarray(writeSync(pty.fd, waiting))
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'EAGAIN') timer = setTimeout(flush, RETRY_MS)
        else waiting = Buffer.alloc(0)
        return
      }
    }
  }
  return {
    write(text) {
      waiting = Buffer.concat([waiting, Buffer.from(text)])
      if (!timer) flush()
    },
    close() {
      closed = true
      clearTimeout(timer)
    },
  }
}

/** A development server that was left in the shell would otherwise hold the worktree. */
function killProcessTree(pid: number, pty: Pick<Pty, 'destroy' | 'kill'>): void {
  try {
    process.kill(-pid, 'SIGHUP')
  } catch {
    // Closing the terminal hangs the shell up as well.
  }
  if (pty.destroy) pty.destroy()
  else pty.kill('SIGHUP')
}
