import type { Page } from 'playwright-core'
import { Gallery } from '../test/window/run/gallery'
import type { BenchRow } from './row'
import { FRAME_MS, slowest, taskTimes } from './tasks'

const TIMES = 200

export const rows: BenchRow[] = [
  smooth('an event arriving in a conversation of 10,000', 10_000, arriveOneByOne),
  smooth('an event arriving in a conversation of 100,000', 100_000, arriveOneByOne),
  smooth('scrolling 200 px a frame through 10,000 rows', 17_000, scroll),
  smooth('a letter typed into the search of 10,000 events', 10_000, type, async page => {
    await page.keyboard.press('Meta+f')
    await page.waitForSelector('[data-chat-search]')
    await page.waitForTimeout(3000)
  }),
]

/** The longest of the page's tasks but one in a hundred, against a frame. */
function smooth(
  name: string,
  events: number,
  work: (page: Page) => Promise<unknown>,
  prepare?: (page: Page) => Promise<unknown>,
): BenchRow {
  return {
    name: `${name}: the longest task but one in a hundred, against a frame`,
    aim: 1,
    async prepare() {
      const gallery = await Gallery.open()
      const page = await gallery.show('chat/long', { motion: true })
      await page.evaluate(count => window.arriveMany(count), events)
      await page.waitForTimeout(500)
      await prepare?.(page)
      return {
        ours: async () => slowest(await taskTimes(page, () => work(page)), TIMES),
        bare: async () => FRAME_MS,
        dispose: () => gallery.close(),
      }
    },
  }
}

function arriveOneByOne(page: Page): Promise<void> {
  return page.evaluate(async count => {
    for (let i = 0; i < count; i++) {
      window.arrive([
        { kind: 'assistant_text', text: `**Line ${i}** of an answer, with \`code\`.` },
      ])
      await new Promise(resolve => setTimeout(resolve, 20))
    }
  }, TIMES)
}

function scroll(page: Page): Promise<void> {
  return page.locator('.chat-pane').evaluate(async (box, frames) => {
    box.scrollTop = box.scrollHeight / 2
    for (let i = 0; i < frames; i++) {
      await new Promise(requestAnimationFrame)
      box.scrollTop -= 200
    }
  }, TIMES)
}

async function type(page: Page): Promise<void> {
  const field = page.locator('[data-chat-search] input')
  for (let i = 0; i < TIMES / 10; i++) {
    await field.fill('')
    await field.pressSequentially('税率を part 3', { delay: 30 })
  }
}
