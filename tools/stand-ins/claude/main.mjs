import { randomUUID } from 'node:crypto'
import { pace, sleep } from '../lib/pace.mjs'
import { recorder } from '../lib/record.mjs'
import { pickRule, steeringFile } from '../lib/rules.mjs'
import { auth } from './account.mjs'
import { version } from './at-once.mjs'
import { parseFlags, refusal } from './flags.mjs'
import { forgetRested } from './forget.mjs'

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

const rule = pickRule('STANDIN_CLAUDE', 'starts', scenario.starts, { mode: modeOf(args) })
if (rule?.steps) {
  const { runSteps } = await import('./steps.mjs')
  await runSteps(null, rule.steps)
}
if (args[0] === 'auth') await auth(args[1] ?? '', scenario)
else await run()

/** @param {string[]} words */
function modeOf(words) {
  if (words[0] === 'auth') return `auth ${words[1] ?? ''}`
  if (words.includes('--version') || words.includes('-v')) return 'version'
  return words.includes('--input-format') ? 'session' : 'print'
}

async function run() {
  const parsed = parseFlags(args, [rule?.reject ?? []].flat())
  if ('error' in parsed) return refuse(parsed.error)
  const { flags, prompt } = parsed
  if (flags.version) {
    process.stdout.write(version(scenario))
    return
  }
  const reason = refusal(flags)
  if (reason) return refuse(reason)
  if (!flags.print) return refuse('This stand-in has no terminal interface: use -p')

  const { Transcript } = await import('./transcript.mjs')
  const transcript = flags.resume
    ? Transcript.resume(String(flags.resume), flags['fork-session'] === true)
    : new Transcript(randomUUID())
  if (!transcript) return noConversation(flags)

  process.stdin.setEncoding('utf8')
  if (flags['input-format'] !== 'stream-json') {
    let text = prompt
    if (!prompt) for await (const chunk of process.stdin) text += chunk
    record('stdin', { line: text })
    if (!text.trim()) return refuse('There is no prompt on standard input')
    const { sideRun } = await import('./side-run.mjs')
    return sideRun(flags, transcript, text.trim(), scenario)
  }

  const { Conversation } = await import('./conversation.mjs')
  const conversation = new Conversation(flags, transcript)
  takeLeave = () => conversation.breakOff()
  if (flags.resume && scenario.emptyTurnOnResume) conversation.emptyTurn()
  let rest = ''
  process.stdin.on('data', chunk => {
    const lines = (rest + chunk).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) {
      record('stdin', { line })
      conversation.receive(line)
    }
  })
  if (scenario.clings) setInterval(() => {}, 1000)
  else process.stdin.on('end', () => conversation.close())
}

/** It looks for a while. Whoever reads JSON is told twice. @param {Record<string, string | true>} flags */
async function noConversation(flags) {
  await sleep(1000 * pace)
  const reason = `No conversation found with session ID: ${flags.resume}`
  refuse(reason)
  if (flags['output-format'] !== 'stream-json') return
  const end = { subtype: 'error_during_execution', is_error: true, num_turns: 0 }
  const line = { type: 'result', ...end, session_id: flags.resume, errors: [reason] }
  process.stdout.write(`${JSON.stringify(line)}\n`)
}

/** @param {string} reason */
function refuse(reason) {
  process.stderr.write(`${reason}\n`)
  process.exitCode = 1
}
