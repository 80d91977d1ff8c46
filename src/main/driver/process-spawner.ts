import { constants } from 'node:buffer'
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { t } from '../../shared/i18n'
import { findProgram, killGroup, onEnd } from '../programs/child-process'
import { guarded } from '../programs/guarded'
import type { DriverProcess, Spawner, Variables } from './types'

/** A process that was asked to end gets this long before it is killed with all that it started. */
const GRACE_MS = 2000

/**
 * Starts real processes. `extraEnv` is asked at every start, because the account of a session can
 * change between two of them.
 */
export function createProcessSpawner(
  program = 'claude',
  extraEnv?: () => Variables | undefined,
): Spawner {
  return (args, { cwd }) => {
    try {
      const path = findProgram(program)
      if (!path) throw new Error(t.setup.items.claude.note)
      const extra = extraEnv?.()
      const env = extra && { ...process.env, ...extra }
      const child = guarded(() => spawn(path, args, { cwd, env, detached: true, stdio: 'pipe' }))
      return child.pid === undefined
        ? unstarted(listener => child.on('error', listener))
        : started(child)
    } catch (error) {
      return unstarted(listener => setImmediate(listener, error as Error))
    }
  }
}

function started(child: ChildProcessWithoutNullStreams): DriverProcess {
  // A process can go away before it has read its input, and what it doesn't read is no error.
  child.stdin.on('error', () => {})
  child.on('error', error => console.warn('claude could not be signalled', error))
  // Servers that it started would go on in a worktree that nobody works in, or that is gone.
  child.once('exit', () => killGroup(child))
  child.stdout.setEncoding('utf8')
  child.stderr.setEncoding('utf8').resume()
  return {
    pid: child.pid,
    ended: () => child.exitCode !== null || child.signalCode !== null,
    writeLine: line => child.stdin.write(line),
    onLine: listener => child.stdout.on('data', splitLines(listener)),
    onStderr: listener => child.stderr.on('data', listener),
    onExit: listener => onEnd(child, listener),
    kill: () => stop(child),
  }
}

function unstarted(onError: (listener: (error: Error) => void) => void): DriverProcess {
  const ignore = () => {}
  onError(ignore)
  return {
    unstarted: true,
    writeLine: ignore,
    onLine: ignore,
    onError,
    onExit: listener => onError(() => setImmediate(listener, null)),
    kill: ignore,
  }
}

function stop(child: ChildProcessWithoutNullStreams): void {
  if (child.exitCode !== null || child.signalCode !== null) return
  child.kill()
  const timer = setTimeout(killGroup, GRACE_MS, child)
  child.once('exit', () => clearTimeout(timer))
}

/**
 * A line may come in thousands of pieces, so they are joined only once it is complete. One that is
 * longer than a text can be (512 MB) is left out.
 */
export function splitLines(listener: (line: string) => void): (chunk: string) => void {
  let pieces: string[] = []
  let length = 0
  const isTooLong = () => length > constants.MAX_STRING_LENGTH
  const take = (piece: string) => {
    length += piece.length
    if (isTooLong()) pieces = []
    else pieces.push(piece)
  }
  return chunk => {
    let start = 0
    for (let end = chunk.indexOf('\n'); end >= 0; end = chunk.indexOf('\n', start)) {
      take(chunk.slice(start, end))
      const line = isTooLong() ? null : pieces.join('')
      pieces = []
      length = 0
      start = end + 1
      if (line === null) console.warn('A line of claude was too long to be read')
      else listener(line)
    }
    if (start < chunk.length) take(chunk.slice(start))
  }
}
