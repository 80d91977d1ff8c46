import { play } from '../lib/play.mjs'
import { recorder } from '../lib/record.mjs'
import { pickRule, steeringFile } from '../lib/rules.mjs'
import { Conversation } from './conversation.mjs'
import { forgetRested } from './forget.mjs'
import { claude } from './run.mjs'
import { runSteps } from './steps.mjs'

/**
 * A program that answers like `claude` as far as its callers rely on it. The README tells how a test
 * steers it.
 */
const args = process.argv.slice(2)
const record = recorder('claude')
const scenario = steeringFile('STANDIN_CLAUDE')
// Whoever read our output is gone.
process.stdout.on('error', () => scenario.clings || process.exit(0))
// A stand-in that was told to hang must not outlive the test that started it, or not for long.
const parent = process.ppid
let patience = scenario.clings ? 60 : 0
setInterval(() => process.ppid === parent || patience-- > 0 || process.exit(0), 1000).unref()

forgetRested()
let takeLeave = async () => {}
process.once('SIGTERM', async () => {
  if (scenario.clings) return process.on('SIGTERM', () => {})
  record('end', { signal: 'SIGTERM' })
  if (scenario.takesLeave) await takeLeave()
  process.kill(process.pid, 'SIGTERM')
})

void begin()

async function begin() {
  const rule = pickRule('STANDIN_CLAUDE', 'starts', scenario.starts, { mode: modeOf(args) })
  if (rule?.steps) await runSteps(null, rule.steps)
  const opening = await play(claude(args, scenario, record, [rule?.reject ?? []].flat()))
  if (opening) converse(opening)
}

/** @param {string[]} words */
function modeOf(words) {
  if (words[0] === 'auth') return `auth ${words[1] ?? ''}`
  if (words.includes('--version') || words.includes('-v')) return 'version'
  return words.includes('--input-format') ? 'session' : 'print'
}

/** @param {import('./run.mjs').Opening} opening */
function converse({ flags, transcript }) {
  const conversation = new Conversation(flags, transcript)
  takeLeave = () => conversation.breakOff()
  if (flags.resume && scenario.emptyTurnOnResume) conversation.emptyTurn()
  let rest = ''
  process.stdin.setEncoding('utf8')
  process.stdin.on('data', chunk => {
    const lines = (rest + chunk).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) {
      record('stdin', { line })
      conversation.receive(line)
    }
  })
  // One that nobody has told anything yet has nothing to cling to, and ends with its input.
  if (scenario.clings) process.stdin.once('data', () => setInterval(() => {}, 1000))
  else process.stdin.on('end', () => conversation.close())
}
