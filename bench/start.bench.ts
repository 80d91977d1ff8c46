import { spawn } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '../src/main/frame/local/browser'
import { HISTORY_FILE } from '../src/main/session/history-copy'
import { record } from '../src/main/session/test-kit'
import { standIns } from '../tools/stand-ins/for-tests'
import { addressOf } from './address-of'
import { conversation } from './conversation'
import type { BenchRow } from './row'

const SESSIONS = 200
const RESTED = 40

export const rows: BenchRow[] = [
  {
    name: `a start with ${SESSIONS} sessions of 1 MB and no copies yet, until the page shows them, less an empty one, against reading and JSON.parse of their logs`,
    aim: 1.6,
    async prepare() {
      const { at, start, dispose } = await starts()
      const logs = storeSessions(at('full'), SESSIONS, 1_000_000)
      return {
        async ours() {
          const empty = await start(at('empty'), 0)
          for (const log of logs) rmSync(join(dirname(log), HISTORY_FILE), { force: true })
          return (await start(at('full'), SESSIONS)) - empty
        },
        async bare() {
          for (const log of logs) {
            const text = await readFile(log, 'utf8')
            for (const line of text.trimEnd().split('\n')) JSON.parse(line)
          }
        },
        dispose,
      }
    },
  },
  {
    name: `a start with ${RESTED} sessions of 20 MB, against one with ${RESTED} of 100 KB`,
    aim: 1.3,
    async prepare() {
      const { at, start, dispose } = await starts()
      storeSessions(at('long'), RESTED, 20_000_000)
      storeSessions(at('short'), RESTED, 100_000)
      return {
        ours: () => start(at('long'), RESTED),
        bare: () => start(at('short'), RESTED),
        dispose,
      }
    },
  },
]

/** Starts the built application on a state folder, and tells how long it takes until the page has its cards. */
async function starts() {
  const its = standIns()
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
  return {
    at: (name: string) => join(its.home, name),
    async start(stateDir: string, count: number) {
      const started = performance.now()
      const env = { ...its.env, VANTREL_HOME: stateDir, VANTREL_E2E_BACKGROUND: '1' }
      const app = spawn(process.execPath, [resolve('out/main/index.js')], { env })
      const page = await browser.newPage()
      await page.goto(await addressOf(app))
      await page.waitForFunction(
        async wanted => (await window.quorl?.listSessions())?.length === wanted,
        count,
      )
      const time = performance.now() - started
      const ended = new Promise(done => app.on('exit', done))
      app.kill()
      await ended
      await page.close()
      return time
    },
    async dispose() {
      await browser.close()
      its.dispose()
    },
  }
}

function storeSessions(stateDir: string, count: number, bytes: number): string[] {
  const lines: string[] = []
  let size = 0
  for (const event of conversation(10_000)) {
    const line = JSON.stringify(event)
    size += line.length + 1
    if (size > bytes) break
    lines.push(line)
  }
  const text = `${lines.join('\n')}\n`
  const records = Array.from({ length: count }, (_, i) => record(`session-${i}`))
  const logs = records.map(({ id }) => {
    const folder = join(stateDir, 'sessions', id)
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'events.jsonl'), text)
    return join(folder, 'events.jsonl')
  })
  writeFileSync(join(stateDir, 'sessions.json'), JSON.stringify({ sessions: records }))
  return logs
}
