import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join, resolve } from 'node:path'
import { chromium } from 'playwright-core'
import { findBrowser } from '../src/main/frame/local/browser'
import { makeTestRepo } from '../src/main/git/test-repo'
import { standIns } from '../tools/stand-ins/for-tests'
import { addressOf } from './address-of'
import type { BenchRow } from './row'

const MATERIAL = '# Message\nYes, at nine\n# Their latest message\nCan you come?\n'

export const rows: BenchRow[] = [
  {
    name: 'a draft from the shell of a session and back, against the same claude run by hand',
    aim: 1.1,
    async prepare() {
      const its = standIns()
      const clone = makeTestRepo()
      // The writer thinks for 1.5 s.
      const env = { ...its.env, STANDIN_PACE: '1', VANTREL_HOME: its.home }
      const app = spawn(process.execPath, [resolve('out/main/index.js')], {
        env: { ...env, VANTREL_E2E_BACKGROUND: '1' },
      })
      const ended = once(app, 'exit')
      const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
      const page = await browser.newPage()
      await page.goto(await addressOf(app))
      await page.waitForFunction(() => 'quorl' in window)
      await page.evaluate(repo => window.quorl.launch(repo), clone.repo)
      const sessionEnv = () =>
        its.recorded('claude').find(({ env }) => env.VANTREL_SESSION_TOKEN)?.env
      while (!sessionEnv()) await new Promise(done => setTimeout(done, 50))

      const run = async (
        program: string,
        args: string[],
        env: NodeJS.ProcessEnv | undefined,
        input: string,
      ) => {
        const child = spawn(program, args, { env, stdio: ['pipe', 'ignore', 'inherit'] })
        child.stdin.end(input)
        const [code] = await once(child, 'exit')
        if (code !== 0) throw new Error(`${program} ended with ${code}`)
      }
      let asked: { args: string[]; prompt: string } | undefined
      const vantrel = join(sessionEnv()?.VANTREL_BIN ?? '', 'vantrel')
      return {
        ours: () => run(vantrel, ['compose'], sessionEnv(), MATERIAL),
        async bare() {
          if (!asked) {
            await run(vantrel, ['compose'], sessionEnv(), MATERIAL)
            const start = its.recorded('claude').findLast(({ args }) => args.includes('-p'))
            const lines = its.recorded('claude', 'stdin').filter(({ pid }) => pid === start?.pid)
            asked = { args: start?.args ?? [], prompt: lines.map(({ line }) => line).join('\n') }
          }
          const { args, prompt } = asked
          const started = performance.now()
          await run('claude', args, env, prompt)
          return performance.now() - started
        },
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
