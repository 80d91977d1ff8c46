import { readdirSync } from 'node:fs'

/**
 * What the stand-in answers to a prompt that the application itself writes. Each feature has a file
 * in `prompts`, whose `PROMPTS` lists its own.
 * @typedef {object} KnownPrompt
 * @property {string[]} lines a line that only this prompt has, in each language
 * @property {(prompt: string, ja: boolean) => string | object | ((turn: import('./turn.mjs').Turn) => Promise<unknown>)} answer
 *   an object is meant as JSON; a function does what an instruction asks for
 */

const folder = new URL('./prompts/', import.meta.url)
const files = readdirSync(folder).filter(name => name.endsWith('.mjs'))
const modules = await Promise.all(files.map(name => import(new URL(name, folder).href)))
/** @type {KnownPrompt[]} */
const known = modules.flatMap(({ PROMPTS }) => PROMPTS)

/**
 * Undefined for a prompt that nobody taught it.
 * @param {string} prompt
 */
export function knownAnswer(prompt) {
  // A prompt may quote a conversation in which others stand: its own line comes first.
  const [found] = known
    .flatMap(({ lines, answer }) => lines.map(line => ({ at: prompt.indexOf(line), answer })))
    .filter(({ at }) => at >= 0)
    .sort((a, b) => a.at - b.at)
  return found?.answer(prompt, /[ぁ-んァ-ヶ]/.test(prompt))
}
