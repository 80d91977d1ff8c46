import { setTimeout as pause } from 'node:timers/promises'
import { afterAll, beforeAll, vi } from 'vitest'

// Files that share a process end as if it ended with them, and leave nothing running for the next one.

/** For what was asked to end and is on its way. */
const PATIENCE_MS = 30_000

/** Whether a file of this process has failed here: the next ones would for the same thing. */
const shared = globalThis as { isLeftBehind?: boolean }
const listeners = process.listeners('exit')

const clock = { setTimeout, setInterval }
const timers: NodeJS.Timeout[] = []
const noted = (start: typeof setInterval) =>
  Object.assign((...call: Parameters<typeof start>) => {
    const timer = start(...call)
    timers.push(timer)
    return timer
  }, start)
Object.assign(globalThis, { setTimeout: noted(setTimeout), setInterval: noted(setInterval) })

let before: string[] = []
beforeAll(() => {
  // Its first timers are those of the test runner, and soon over.
  before = process.getActiveResourcesInfo().filter(kind => kind !== 'Timeout')
})

// Runs after all that the file itself does at its end.
afterAll(async () => {
  vi.useRealTimers()
  for (const listener of process.listeners('exit')) {
    if (listeners.includes(listener)) continue
    process.off('exit', listener)
    listener(0)
  }
  const until = Date.now() + PATIENCE_MS
  let left: string[]
  do {
    await pause(10)
    left = leftRunning()
  } while (left.length > 0 && !shared.isLeftBehind && Date.now() < until)
  // Some hold up no end of a process, but would go off in the next file.
  timers.forEach(clearTimeout)
  Object.assign(globalThis, clock)
  if (left.length === 0 || shared.isLeftBehind) return
  shared.isLeftBehind = true
  throw new Error(`This file leaves behind: ${[...new Set(left)].join(', ')}`)
}, 2 * PATIENCE_MS)

/** Processes, timers, servers and the like, by the names that Node.js gives to their kinds. */
function leftRunning(): string[] {
  const known = [...before]
  return process.getActiveResourcesInfo().filter(kind => {
    const at = known.indexOf(kind)
    if (at >= 0) known.splice(at, 1)
    return at < 0
  })
}
