import type { ChildProcess } from 'node:child_process'
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, resolve } from 'node:path'

/** How long a pipe must be silent before what still holds it open is taken for a leftover. */
const QUIET_MS = 500
/** What the process itself wrote fits into the pipe and is read by then. */
const DRAIN_MS = 5000

/**
 * Looks a program up on the application's own PATH, before the child gets another: a repository's
 * variables must not decide which program runs. Null when there is none.
 */
export function findProgram(name: string, path = process.env.PATH ?? ''): string | null {
  if (name.includes('/')) return name
  for (const folder of path.split(delimiter)) {
    if (folder === '') continue
    const file = resolve(folder, name)
    if (isProgram(file)) return file
  }
  return null
}

export function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return statSync(file).isFile()
  } catch {
    return false
  }
}

/** Ends a process that was started as a group's leader, with all that it started itself. */
export function killGroup(
  child: Pick<ChildProcess, 'pid' | 'kill'>,
  signal: NodeJS.Signals = 'SIGKILL',
): void {
  if (child.pid === undefined) return
  try {
    process.kill(-child.pid, signal)
  } catch {
    child.kill(signal)
  }
}

const unended = new Set<ChildProcess>()
process.on('exit', () => {
  for (const child of unended) killGroup(child, 'SIGTERM')
})

/** For programs that may hang: the time limit that would end them is gone with the application. */
export function endWithApplication(child: ChildProcess): void {
  if (child.pid === undefined) return
  unended.add(child)
  child.once('exit', () => unended.delete(child))
}

/** Keeps what a stream brings, up to a limit, and answers it as text when asked. */
export function collect(
  stream: NodeJS.ReadableStream | null,
  maxBytes: number,
  onOverflow: () => void,
): () => string {
  const chunks: Buffer[] = []
  let room = maxBytes
  stream?.on('data', (chunk: Buffer) => {
    if (room > 0) chunks.push(chunk.subarray(0, room))
    room -= chunk.length
    if (room < 0) onOverflow()
  })
  return () => Buffer.concat(chunks).toString('utf8')
}

/**
 * Calls back once, when the process has ended and all of its output was read. A process that it
 * left behind may hold the pipes open for ever; they are closed when nothing comes any more.
 */
export function onEnd(child: ChildProcess, listener: (code: number | null) => void): void {
  const pipes = [child.stdin, child.stdout, child.stderr]
  let timer: NodeJS.Timeout | undefined
  let ended = false
  const end = (code: number | null) => {
    if (ended) return
    ended = true
    clearTimeout(timer)
    for (const pipe of pipes) pipe?.destroy()
    listener(code)
  }
  child.once('close', end)
  child.once('exit', code => {
    const deadline = Date.now() + DRAIN_MS
    let heard = false
    for (const pipe of [child.stdout, child.stderr]) {
      pipe?.on('data', () => {
        heard = true
      })
    }
    const check = () => {
      if (!heard || Date.now() > deadline) return end(code)
      heard = false
      wait()
    }
    // The pipes are read between a timer and the immediate that it asks for, so that a busy moment
    // of the application isn't taken for silence.
    const wait = () => {
      timer = setTimeout(() => setImmediate(check), QUIET_MS)
    }
    wait()
  })
}
