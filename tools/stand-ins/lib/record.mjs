import { appendFileSync } from 'node:fs'

/**
 * Tests read what a stand-in was asked from one file, named in STANDIN_RECORD: one JSON object a
 * line, `{ program, pid, at, kind, … }`. `kind` is "start" (with `args`, `cwd`, `env`), "stdin"
 * (with `line`) or "end" (with `code`).
 * @param {string} program
 */
export function recorder(program) {
  const record = recordFor(program, process.pid)
  record('start', { args: process.argv.slice(2), cwd: process.cwd(), env: process.env })
  process.on('exit', code => record('end', { code }))
  return record
}

/** @param {string} program @param {number} pid */
export function recordFor(program, pid) {
  const file = process.env.STANDIN_RECORD
  /** @param {string} kind @param {object} [fields] */
  return (kind, fields = {}) => {
    if (!file) return
    const entry = { program, pid, at: Date.now(), kind, ...fields }
    appendFileSync(file, `${JSON.stringify(entry)}\n`)
  }
}
