import { spawn } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../src/main/frame/local/browser'
import { record } from '../src/main/session/test-kit'
import { standIns } from '../tools/stand-ins/for-tests'
import { addressOf } from './address-of'
import { conversation } from './conversation'
import type { BenchRow } from './row'

export const rows: BenchRow[] = [
  {
    name: 'a trashed conversation of 10,000 events, from the press to its painted rows, against the same one as a session',
    aim: 1.5,
    async prepare() {
      const its = standIns()
      const stateDir = join(its.home, '.vantrel')
      store(stateDir)
      const env = { ...its.env, VANTREL_HOME: stateDir, VANTREL_E2E_BACKGROUND: '1' }
      const app = spawn(process.execPath, [resolve('out/main/index.js')], { env })
      const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
      const address = await addressOf(app)

      /** Each time in a window that has read nothing yet. */
      const open = async (first: string, then?: string) => {
        const page = await browser.newPage()
        await page.goto(address)
        await page.waitForSelector(first)
        if (then) {
          await page.click(first)
          await page.waitForSelector(then)
        }
        const time = await pressToRows(page, then ?? first)
        await page.close()
        return time
      }
      return {
        ours: () => open('[data-trash="open"]', '[data-trash-open]'),
        bare: () => open('[data-session-id="kept"]'),
        async dispose() {
          await browser.close()
          app.kill()
          await new Promise(done => app.on('exit', done))
          its.dispose()
        },
      }
    },
  },
]

function pressToRows(page: Page, button: string): Promise<number> {
  return page.evaluate(async selector => {
    const started = performance.now()
    document.querySelector<HTMLElement>(selector)?.click()
    while (!document.querySelector('[data-vrow]')) await new Promise(requestAnimationFrame)
    await new Promise(painted => requestAnimationFrame(() => setTimeout(painted)))
    return performance.now() - started
  }, button)
}

/** The same history twice: of a session, and of one in the trash. */
function store(stateDir: string): void {
  const text = conversation(10_000)
    .map(event => `${JSON.stringify(event)}\n`)
    .join('')
  for (const id of ['kept', 'gone']) {
    mkdirSync(join(stateDir, 'sessions', id), { recursive: true })
    writeFileSync(join(stateDir, 'sessions', id, 'events.jsonl'), text)
  }
  const entry = {
    record: record('gone'),
    trashedAt: new Date().toISOString(),
    heading: 'Gone',
    branch: null,
    purgeBranch: null,
  }
  writeFileSync(join(stateDir, 'sessions.json'), JSON.stringify({ sessions: [record('kept')] }))
  writeFileSync(join(stateDir, 'trash.json'), JSON.stringify({ entries: [entry] }))
}
