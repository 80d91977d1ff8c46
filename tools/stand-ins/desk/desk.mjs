import { readFileSync, readlinkSync } from 'node:fs'
import { createServer } from 'node:net'
import { claudeAtOnce } from '../claude/at-once.mjs'
import { ghAtOnce } from '../gh/at-once.mjs'
import { Refusal } from '../gh/hub.mjs'
import { recordFor } from '../lib/record.mjs'
import { systemAtOnce } from '../system/main.mjs'

/**
 * Answers for the stand-ins of many tests, which spares each of their runs the start of Node.js. They
 * are processes all the same: `ask.sh` tells which one asks, and Linux what it was started with.
 */
const PROGRAMS = {
  gh: ghAtOnce,
  claude: claudeAtOnce,
  open: systemAtOnce('open'),
  plutil: systemAtOnce('plutil'),
  pmset: systemAtOnce('pmset'),
  sudo: systemAtOnce('sudo'),
  'xcode-select': systemAtOnce('xcode-select'),
}

const server = createServer(socket => {
  // Whoever asked may be gone.
  socket.on('error', () => {})
  socket.once('data', data => {
    const [name = '', pid = ''] = data.toString().trim().split(' ')
    socket.end(answerFor(name === 'xdg-open' ? 'open' : name, pid))
  })
})
server.listen(0, '127.0.0.1', () => process.stdout.write(`${server.address().port}\n`))
// It ends with whoever started it.
process.stdin.resume().on('end', () => process.exit())

/** Nothing for a run that takes its time or was told to fail: that one goes on by itself. */
function answerFor(program, pid) {
  const listed = name => readFileSync(`/proc/${pid}/${name}`, 'utf8').split('\0').slice(0, -1)
  let args = []
  try {
    // Before them stand the shell and its script.
    args = listed('cmdline').slice(2)
    process.env = Object.fromEntries(listed('environ').map(line => line.split(/=(.*)/s, 2)))
    process.chdir(readlinkSync(`/proc/${pid}/cwd`))
  } catch {
    return ''
  }
  // What is started from here can't be answered before this is.
  delete process.env.STANDIN_DESK
  const record = recordFor(program, Number(pid))
  const begin = () => record('start', { args, cwd: process.cwd(), env: process.env })
  process.exitCode = 0
  let out = ''
  let err = ''
  try {
    const text = PROGRAMS[program](args, begin)
    if (text === null) return ''
    out = text
  } catch (error) {
    const isFault = program === 'gh' && !(error instanceof Refusal)
    err = `${isFault ? error.stack : error.message}\n`
    process.exitCode = 1
  }
  const code = process.exitCode
  record('end', { code })
  return `${code} ${Buffer.byteLength(out)} ${Buffer.byteLength(err)}\n${out}${err}`
}
