import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { closeSync, openSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { removesTooMuch } from './permissions.mjs'

/**
 * Runs a command as a leader of its own session and process group. Only an interruption ends it: what it
 * leaves behind, and what still runs when this process ends, goes on. What would remove the machine's home
 * is only said to have run.
 * @param {string} command @param {AbortSignal} signal @returns {Promise<string>}
 */
export function shell(command, signal) {
  if (removesTooMuch(command)) return Promise.resolve('')
  // A pipe would break with this process, and end a server at its next word.
  const file = join(tmpdir(), `standin-output-${randomUUID()}`)
  const output = openSync(file, 'a', 0o600)
  return new Promise((resolve, reject) => {
    const stdio = /** @type {const} */ (['ignore', output, output])
    const child = spawn('/bin/sh', ['-c', command], { stdio, detached: true })
    const stop = () => {
      try {
        process.kill(-(child.pid ?? 0), 'SIGTERM')
      } catch {
        // It ended in the same moment.
      }
    }
    signal.addEventListener('abort', stop, { once: true })
    child.on('error', reject)
    child.on('exit', code => {
      signal.removeEventListener('abort', stop)
      const said = readFileSync(file, 'utf8')
      if (signal.aborted) reject(signal.reason)
      else if (code === 0) resolve(said.trimEnd())
      else reject(new Error(`Exit code ${code}\n${said}`.trimEnd()))
    })
  }).finally(() => {
    closeSync(output)
    rmSync(file, { force: true })
  })
}
