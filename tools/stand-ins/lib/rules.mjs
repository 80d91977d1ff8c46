import { closeSync, mkdirSync, openSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Reads the JSON file that steers a stand-in. Without one the stand-in behaves as by default; a
 * file that can't be read ends the program, so that a typing error never passes for a behaviour.
 * @param {string} variable the environment variable that names the file
 * @returns {Record<string, any>}
 */
export function steeringFile(variable) {
  const file = process.env[variable]
  if (!file) return {}
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch (error) {
    process.stderr.write(`${variable}: ${/** @type {Error} */ (error).message}\n`)
    process.exit(70)
  }
}

/**
 * The first rule whose `if` holds for the facts. A rule with `times` holds only that often, counted
 * over all processes: each use claims a file of its own beside the steering file.
 * @param {string} variable
 * @param {string} list the list's name, part of the claim
 * @param {any[] | undefined} rules
 * @param {{ mode?: string, text?: string }} facts
 */
export function pickRule(variable, list, rules, facts) {
  return (rules ?? []).find(
    (rule, index) =>
      holds(rule.if ?? {}, facts) &&
      (rule.times === undefined || claim(`${process.env[variable]}.used`, list, index, rule.times)),
  )
}

function holds(wanted, facts) {
  const args = process.argv.slice(2)
  return (
    (wanted.mode === undefined || wanted.mode === facts.mode) &&
    (wanted.args ?? []).every(arg => args.includes(arg)) &&
    (wanted.without ?? []).every(arg => !args.includes(arg)) &&
    (wanted.cwd === undefined || process.cwd().includes(wanted.cwd)) &&
    (wanted.text === undefined || matches(facts.text ?? '', wanted.text)) &&
    Object.entries(wanted.env ?? {}).every(([name, value]) => (process.env[name] ?? null) === value)
  )
}

/** "/…/" is a regular expression, anything else a piece of the text; letter case is ignored. */
function matches(text, wanted) {
  const pattern = /^\/(.*)\/$/s.exec(wanted)?.[1]
  return pattern === undefined
    ? text.toLowerCase().includes(wanted.toLowerCase())
    : new RegExp(pattern, 'i').test(text)
}

function claim(folder, list, index, times) {
  mkdirSync(folder, { recursive: true })
  for (let use = 0; use < times; use++) {
    try {
      closeSync(openSync(join(folder, `${list}-${index}-${use}`), 'wx'))
      return true
    } catch {
      // Taken by an earlier use.
    }
  }
  return false
}
