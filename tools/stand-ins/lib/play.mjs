import { sleep } from './pace.mjs'

/** What a run yields to be given its standard input. */
export const INPUT = Symbol('input')

/**
 * A program's run as a generator: it yields the milliseconds that it waits, what it waits for, or INPUT.
 * So a process can play its own, and the desk those of many others side by side.
 * @template [T=void]
 * @typedef {Generator<number | Promise<void> | typeof INPUT, T, any>} Run
 */

/** Plays it as this very process. @template T @param {Run<T>} run @returns {Promise<T>} */
export async function play(run) {
  let heard
  for (;;) {
    const { done, value } = run.next(heard)
    if (done) return value
    if (value === INPUT) heard = await textOf(process.stdin)
    else await (typeof value === 'number' ? sleep(value) : value)
  }
}

/** @param {import('node:stream').Readable} stream */
export async function textOf(stream) {
  let text = ''
  for await (const chunk of stream.setEncoding('utf8')) text += chunk
  return text
}
