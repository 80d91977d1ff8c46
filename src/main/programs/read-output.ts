import { spawn } from 'node:child_process'
import { collect, findProgram, killGroup, onEnd } from './child-process'
import { guarded } from './guarded'

export interface OutputRead {
  end: 'done' | 'missing' | 'timeout' | 'failed'
  /** All that came before the end, whichever it was. */
  stdout: string
}

interface ReadOptions {
  cwd?: string
  env: NodeJS.ProcessEnv
  timeoutMs: number
  maxBytes: number
}

/**
 * Runs a program without input and reads what it prints. Standard error is never read: start-up
 * files may print secrets there. At a limit the program is killed with all that it started.
 */
export function readOutput(
  program: string,
  args: string[],
  { cwd, env, timeoutMs, maxBytes }: ReadOptions,
): Promise<OutputRead> {
  const path = findProgram(program)
  if (!path) return Promise.resolve({ end: 'missing', stdout: '' })
  const read = new Promise<OutputRead>(resolve => {
    const child = guarded(() =>
      spawn(path, args, { cwd, env, detached: true, stdio: ['ignore', 'pipe', 'ignore'] }),
    )
    let limit: 'timeout' | 'failed' | null = null
    const stop = (reached: 'timeout' | 'failed') => {
      limit ??= reached
      killGroup(child)
    }
    const timer = setTimeout(stop, timeoutMs, 'timeout')
    const stdout = collect(child.stdout, maxBytes, () => stop('failed'))
    const settle = (code: number | null) => {
      clearTimeout(timer)
      const end = limit ?? (code === 0 ? 'done' : 'failed')
      resolve({ end, stdout: stdout() })
    }
    child.on('error', () => settle(null))
    onEnd(child, settle)
  })
  // Some failures to start are thrown, not reported.
  return read.catch(() => ({ end: 'failed', stdout: '' }))
}
