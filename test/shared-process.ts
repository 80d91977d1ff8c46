import childProcess from 'node:child_process'
import { syncBuiltinESMExports } from 'node:module'
import { afterAll, vi } from 'vitest'

// Test files that share a process start none, which could outlive them, and count no timers: one may be
// left of the file before.

let isRefused = false
const refuse = (): never => {
  isRefused = true
  throw new Error(
    'This file starts a process or counts timers. Write in it: "// Needs a process of its own."',
  )
}
Object.assign(childProcess.ChildProcess.prototype, { spawn: refuse })
Object.assign(childProcess, { spawnSync: refuse, execFileSync: refuse, execSync: refuse })
syncBuiltinESMExports()
vi.getTimerCount = refuse

// The code under test may have caught it.
afterAll(() => {
  if (isRefused) refuse()
})
