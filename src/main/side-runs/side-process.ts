import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { t } from '../../shared/i18n'
import type { Variables } from '../driver/types'
import { collect, findProgram, killGroup, onEnd } from '../programs/child-process'
import { guarded } from '../programs/guarded'

const MAX_STDERR = 100_000

interface SideStart {
  args: string[]
  /** The prompt, which goes to standard input. */
  stdin: string
  cwd: string
  /** Laid over the application's own environment, the later ones over the earlier ones. */
  env: (Variables | undefined)[]
  program?: string
}

export interface SideEnd {
  /** Null when a signal ended it, or when it didn't start. */
  code: number | null
  signal: NodeJS.Signals | null
  stderr: string
  /** Why there was no process. */
  startError: Error | null
  /** It went away before it had read its prompt. */
  promptUnread: boolean
}

export interface SideProcess {
  /** Ends it with all that it started. `onEnd` still follows. */
  kill(): void
}

/**
 * Starts a `claude` of the application's own, beside the sessions: one prompt, one answer. It never
 * outlives the application. `onEnd` comes once, always, and never before this has returned.
 */
export function startSideProcess(
  { args, stdin, cwd, env, program = 'claude' }: SideStart,
  on: { onOutput(text: string): void; onEnd(end: SideEnd): void },
): SideProcess {
  const none = { code: null, signal: null, stderr: '', promptUnread: false }
  const unstarted = (error: Error) => on.onEnd({ ...none, startError: error })
  let child: ChildProcessWithoutNullStreams
  try {
    const path = findProgram(program)
    if (!path) throw new Error(t.setup.items.claude.note)
    const variables = Object.assign({ ...process.env }, ...env)
    child = guarded(() => spawn(path, args, { cwd, env: variables, detached: true, stdio: 'pipe' }))
  } catch (error) {
    setImmediate(unstarted, error as Error)
    return { kill() {} }
  }
  if (child.pid === undefined) {
    child.once('error', unstarted)
    return { kill() {} }
  }
  child.once('exit', () => killGroup(child))
  child.on('error', error => console.warn('A side run could not be signalled', error))

  let promptUnread = false
  child.stdout.setEncoding('utf8').on('data', on.onOutput)
  const stderr = collect(child.stderr, MAX_STDERR, () => {})
  child.stdin.on('error', () => {
    promptUnread = true
  })
  child.stdin.end(stdin)
  onEnd(child, code =>
    on.onEnd({
      code,
      signal: child.signalCode,
      stderr: stderr(),
      promptUnread,
      startError: null,
    }),
  )
  return { kill: () => killGroup(child) }
}

const emptyFolders: string[] = []
process.on('exit', () => {
  for (const path of emptyFolders) rmSync(path, { recursive: true, force: true })
})

/**
 * An empty folder for `claude` to run in, so that it reads nobody's files. Ask before each start: the
 * system clears old temporary folders, and a start in a folder that is gone fails. The path stays,
 * because `claude` finds a conversation again by it.
 */
export function createEmptyFolder(): () => string {
  let path: string | null = null
  return () => {
    if (path !== null) mkdirSync(path, { recursive: true, mode: 0o700 })
    else {
      path = mkdtempSync(join(tmpdir(), 'vantrel-side-'))
      emptyFolders.push(path)
    }
    return path
  }
}
