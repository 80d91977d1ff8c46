import { type ChildProcess, spawn } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '../src/main/frame/local/browser'
import { record } from '../src/main/session/test-kit'
import { standIns } from '../tools/stand-ins/for-tests'
import { conversation } from './conversation'
import type { BenchRow } from './row'

const SESSIONS = 200
const LOG_BYTES = 1_000_000

export const rows: BenchRow[] = [
  {
    name: `a start with ${SESSIONS} sessions of 1 MB until the page shows them, less an empty one, against reading and JSON.parse of their logs`,
    aim: 1.6,
    async prepare() {
      const its = standIns()
      const full = join(its.home, 'full')
      const logs = storeSessions(full)
      const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })

      /** How long a start takes until the page has its cards. */
      const start = async (stateDir: string, count: number) => {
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
      }
      return {
        async ours() {
          const empty = await start(join(its.home, 'empty'), 0)
          return (await start(full, SESSIONS)) - empty
        },
        async bare() {
          for (const log of logs) {
            const text = await readFile(log, 'utf8')
            for (const line of text.trimEnd().split('\n')) JSON.parse(line)
          }
        },
        async dispose() {
          await browser.close()
          rmSync(full, { recursive: true })
          its.dispose()
        },
      }
    },
  },
]

function storeSessions(stateDir: string): string[] {
  const lines: string[] = []
  let size = 0
  for (const event of conversation(10_000)) {
    const line = JSON.stringify(event)
    size += line.length + 1
    if (size > LOG_BYTES) break
    lines.push(line)
  }
  const text = `${lines.join('\n')}\n`
  const records = Array.from({ length: SESSIONS }, (_, i) => record(`session-${i}`))
  const logs = records.map(({ id }) => {
    const folder = join(stateDir, 'sessions', id)
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'events.jsonl'), text)
    return join(folder, 'events.jsonl')
  })
  writeFileSync(join(stateDir, 'sessions.json'), JSON.stringify({ sessions: records }))
  return logs
}

function addressOf(app: ChildProcess): Promise<string> {
  return new Promise((found, failed) => {
    let printed = ''
    app.stdout?.on('data', data => {
      printed += data
      const address = /^Window: (\S+)\n/m.exec(printed)?.[1]
      if (address) found(address)
    })
    app.on('exit', () => failed(new Error(`The application ended:\n${printed}`)))
  })
}
