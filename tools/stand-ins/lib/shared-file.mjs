import { mkdirSync, readFileSync, renameSync, rmdirSync, writeFileSync } from 'node:fs'

/** @param {string} file @returns {any} the file's JSON, or null when there is no file */
export function readShared(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code === 'ENOENT') return null
    throw error
  }
}

/**
 * Changes a JSON file that several processes write at the same time. The change gets the present
 * value and may alter it; what it returns is handed on.
 * @template T
 * @param {string} file
 * @param {(value: any) => T} change
 * @returns {T}
 */
export function changeShared(file, change) {
  const lock = `${file}.lock`
  const pause = new Int32Array(new SharedArrayBuffer(4))
  for (let tries = 0; ; tries++) {
    try {
      mkdirSync(lock)
      break
    } catch (error) {
      // After five seconds its owner is dead.
      if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EEXIST') throw error
      if (tries > 500) break
      Atomics.wait(pause, 0, 0, 10)
    }
  }
  try {
    const value = readShared(file) ?? {}
    const before = JSON.stringify(value)
    const result = change(value)
    // On some disks a file that is being replaced is missing for a moment, and a mere look replaces none.
    if (JSON.stringify(value) !== before) {
      writeFileSync(`${file}.new`, `${JSON.stringify(value, null, 2)}\n`)
      renameSync(`${file}.new`, file)
    }
    return result
  } finally {
    rmdirSync(lock)
  }
}
