import { execFile, spawn } from 'node:child_process'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { chromium } from 'playwright-core'
import { findBrowser } from '../src/main/frame/local/browser'
import { git, makeTestRepo } from '../src/main/git/test-repo'
import { standIns } from '../tools/stand-ins/for-tests'
import { addressOf } from './address-of'
import type { BenchRow } from './row'

const run = promisify(execFile)

export const rows: BenchRow[] = [
  {
    name: 'the GitHub account page from opening the settings to its painted choices, against gh auth status',
    aim: 2,
    async prepare() {
      const its = standIns()
      its.github({ accounts: [{ user: 'worker', token: 'w', active: true }] })
      const clone = makeTestRepo()
      git(clone.repo, 'remote', 'set-url', 'origin', pathToFileURL(clone.origin).href)
      const env = { ...its.env, VANTREL_HOME: its.home, VANTREL_E2E_BACKGROUND: '1' }
      const app = spawn(process.execPath, [resolve('out/main/index.js')], { env })
      const ended = new Promise(done => app.on('exit', done))
      const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
      const page = await browser.newPage()
      await page.goto(await addressOf(app))
      await page.waitForFunction(() => 'quorl' in window)
      await page.evaluate(repo => window.quorl.launch(repo), clone.repo)
      return {
        async ours() {
          // What an earlier opening has read would be painted at once.
          await page.reload()
          await page.locator('.card').waitFor()
          return page.evaluate(async () => {
            const started = performance.now()
            const frame = () => new Promise(requestAnimationFrame)
            const found = async (selector: string) => {
              for (;;) {
                const element = document.querySelector<HTMLElement>(selector)
                if (element) return element
                await frame()
              }
            }
            for (const press of ['setup="open"', 'settings-scope="repo"']) {
              ;(await found(`[data-${press}]`)).click()
            }
            ;(await found('[data-repo-settings-tab="github"]')).click()
            await found('[data-github-user="worker"]')
            await frame()
            return performance.now() - started
          })
        },
        bare: () => run('gh', ['auth', 'status'], { env: its.env as NodeJS.ProcessEnv }),
        async dispose() {
          await browser.close()
          app.kill()
          await ended
          clone.dispose()
          its.dispose()
        },
      }
    },
  },
]
