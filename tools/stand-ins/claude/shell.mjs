import { spawn } from 'node:child_process'

/** Commands that run now, each with a process group of its own. @type {Set<number>} */
const groups = new Set()

/** Nothing that a turn started outlives this process. */
export function stopCommands() {
  for (const group of groups) stopGroup(group)
}

function stopGroup(group) {
  try {
    process.kill(-group, 'SIGTERM')
  } catch {
    // It ended in the same moment.
  }
}

/** @param {string} command @param {AbortSignal} signal @returns {Promise<string>} */
export function shell(command, signal) {
  return new Promise((resolve, reject) => {
    const child = spawn('/bin/sh', ['-c', command], {
      stdio: ['ignore', 'pipe', 'pipe'],
      detached: true,
    })
    const group = child.pid ?? 0
    if (group) groups.add(group)
    const stop = () => group && stopGroup(group)
    signal.addEventListener('abort', stop, { once: true })
    let output = ''
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', chunk => {
        output += chunk
      })
    }
    child.on('error', reject)
    child.on('close', code => {
      signal.removeEventListener('abort', stop)
      groups.delete(group)
      if (signal.aborted) reject(signal.reason)
      else if (code === 0) resolve(output.trimEnd())
      else reject(new Error(`Exit code ${code}\n${output}`.trimEnd()))
    })
  })
}
