import { readFileSync } from 'node:fs'
import { sleep } from '../lib/pace.mjs'
import { recorder } from '../lib/record.mjs'
import { pickRule, steeringFile } from '../lib/rules.mjs'
import { changeShared, readShared } from '../lib/shared-file.mjs'
import { openLink } from '../slack/app.mjs'
import { codesign } from './codesign.mjs'
import { direnv } from './direnv.mjs'

/** The programs of a Mac, as little of each as its callers need. None of them changes the machine. */
const PROGRAMS = {
  open: args => {
    const link = args.find(arg => arg.startsWith('slack://'))
    if (link && process.env.STANDIN_SLACK) {
      changeShared(process.env.STANDIN_SLACK, slack => openLink(slack, link, Date.now()))
    }
    return ''
  },
  pmset: () => '',
  // The command behind it is recorded, never run.
  sudo: () => '',
  'xcode-select': () => '/Library/Developer/CommandLineTools\n',
  // Property lists of a test are written as JSON.
  plutil: args => readFileSync(args.at(-1) ?? '', 'utf8'),
  codesign,
  direnv,
}

/**
 * What the program prints; null where the test has rules for it.
 * @param {string} name
 * @returns {(args: string[], begin: () => void) => string | null}
 */
export const systemAtOnce = name => (args, begin) => {
  const file = process.env.STANDIN_SYSTEM
  if (file && readShared(file)?.[name]) return null
  begin()
  return PROGRAMS[name](args)
}

/** @param {string} name */
export async function main(name) {
  const args = process.argv.slice(2)
  recorder(name)
  const rules = steeringFile('STANDIN_SYSTEM')[name]
  const rule = pickRule('STANDIN_SYSTEM', name, rules, { text: args.join(' ') })
  if (rule?.wait) await sleep(rule.wait)
  try {
    process.stdout.write(rule?.stdout ?? (rule?.exit ? '' : PROGRAMS[name](args)))
    if (rule?.stderr) process.stderr.write(`${rule.stderr}\n`)
    process.exitCode = rule?.exit ?? 0
  } catch (error) {
    process.stderr.write(`${/** @type {Error} */ (error).message}\n`)
    process.exitCode = 1
  }
}
