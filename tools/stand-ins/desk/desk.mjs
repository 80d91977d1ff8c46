import { once } from 'node:events'
import { writeSync } from 'node:fs'
import { createServer } from 'node:net'
import { forgetRested } from '../claude/forget.mjs'
import { claude } from '../claude/run.mjs'
import { gh } from '../gh/run.mjs'
import { sleep } from '../lib/pace.mjs'
import { INPUT, textOf } from '../lib/play.mjs'
import { recordFor } from '../lib/record.mjs'
import { steeringFile } from '../lib/rules.mjs'
import { system } from '../system/run.mjs'
import { Caller } from './caller.mjs'

/**
 * Lives the runs of many stand-ins, which spares each the start of Node.js. They are processes all the
 * same: `ask.sh` tells which one asks, hands on what it is given and what is printed, and ends as it
 * would have ended.
 */
const server = createServer(socket => {
  // Whoever asked may be gone.
  socket.on('error', () => {})
  socket.once('data', data => {
    const [name = '', pid = ''] = data.toString().trim().split(' ')
    answer(socket, name === 'xdg-open' ? 'open' : name, pid).then(
      text => socket.end(text),
      () => socket.destroy(),
    )
  })
})
server.listen(0, '127.0.0.1', () => writeSync(1, `${server.address().port}\n`))
// It ends with whoever started it.
process.stdin.resume().on('end', () => process.kill(process.pid))

/** Nothing for a run that goes on by itself. */
async function answer(socket, program, pid) {
  const caller = new Caller(pid)
  const record = (...entry) => recordFor(program, Number(pid))(...entry)
  const run = caller.lend(() => runOf(program, caller.args, record))
  if (!run) return ''
  caller.lend(() => record('start', { args: caller.args, cwd: process.cwd(), env: process.env }))
  let heard
  for (;;) {
    const step = caller.lend(() => run.next(heard))
    if (!step || step.done) break
    if (step.value === INPUT) heard = await inputOf(socket)
    else if (step.value > 0) await sleep(step.value)
    // It was ended meanwhile.
    if (socket.destroyed) return ''
  }
  caller.lend(() => record('end', { code: caller.code }))
  const { code, out, err } = caller
  return `${code} ${Buffer.byteLength(out)} ${Buffer.byteLength(err)}\n${out}${err}`
}

/** Null for one that shows something before it waits, or may do anything. */
function runOf(program, args, record) {
  const words = args.slice(0, 2).join(' ')
  if (program === 'gh') return words === 'auth login' ? null : gh(args)
  if (program !== 'claude') return system(program, args)
  const scenario = steeringFile('STANDIN_CLAUDE')
  const hasSteps = scenario.starts?.length || scenario.sideRuns?.some(rule => rule.steps)
  const isWatched =
    words !== 'auth status' && words !== '--version' && process.env.STANDIN_PACE !== '0'
  return hasSteps || isWatched || words === 'auth login' ? null : claudeRun(args, scenario, record)
}

function* claudeRun(args, scenario, record) {
  forgetRested()
  yield* claude(args, scenario, record)
}

/** What the process is given comes through a connection of its own, and ends with it. */
async function inputOf(socket) {
  const door = createServer().listen(0, '127.0.0.1')
  socket.once('close', () => door.close())
  await once(door, 'listening')
  socket.write(`input ${door.address().port}\n`)
  const [input] = await once(door, 'connection')
  door.close()
  return textOf(input)
}
