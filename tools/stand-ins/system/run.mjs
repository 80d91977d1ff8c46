import { readFileSync } from 'node:fs'
import { pickRule, steeringFile } from '../lib/rules.mjs'
import { changeShared } from '../lib/shared-file.mjs'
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
 * All that one of them does.
 * @param {string} name
 * @param {string[]} args
 * @returns {import('../lib/play.mjs').Run}
 */
export function* system(name, args) {
  const rules = steeringFile('STANDIN_SYSTEM')[name]
  const rule = pickRule('STANDIN_SYSTEM', name, rules, { text: args.join(' ') })
  if (rule?.wait) yield rule.wait
  try {
    process.stdout.write(rule?.stdout ?? (rule?.exit ? '' : PROGRAMS[name](args)))
    if (rule?.stderr) process.stderr.write(`${rule.stderr}\n`)
    process.exitCode = rule?.exit ?? 0
  } catch (error) {
    process.stderr.write(`${/** @type {Error} */ (error).message}\n`)
    process.exitCode = 1
  }
}
