import type { Page } from 'playwright-core'
import { Gallery } from '../test/window/run/gallery'
import type { BenchRow } from './row'
import { taskTimes } from './tasks'

export const rows: BenchRow[] = [
  {
    name: 'the terminal with all the output that is kept, from choosing the tab to its last painted line, against the same text in a bare widget',
    aim: 1.3,
    async prepare() {
      const gallery = await Gallery.open()
      const page = await gallery.show('terminal/full', { motion: true })
      return {
        async ours() {
          await page.click('[data-tab="chat"]')
          await page.waitForSelector('[data-vrow]')
          return untilPainted(page, '[data-terminal="screen"]', () =>
            document.querySelector<HTMLElement>('[data-tab="terminal"]')?.click(),
          )
        },
        async bare() {
          const time = await untilPainted(page, '#bare', () => window.openBare())
          await page.evaluate(() => window.closeBare())
          return time
        },
        dispose: () => gallery.close(),
      }
    },
  },
]

/** How long the page works until the last line is painted. What else the machine does isn't in it. */
async function untilPainted(page: Page, place: string, begin: () => unknown): Promise<number> {
  const times = await taskTimes(page, async () => {
    await page.evaluate(begin)
    await page.evaluate(async where => {
      const isThere = () =>
        document.querySelector(`${where} .xterm-rows`)?.textContent.includes('the last line')
      while (!isThere()) await new Promise(requestAnimationFrame)
      await new Promise(painted => requestAnimationFrame(() => setTimeout(painted)))
    }, place)
  })
  return times.reduce((sum, time) => sum + time, 0)
}
