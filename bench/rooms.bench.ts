import type { Page } from 'playwright-core'
import { makeCard, manyCards } from '../test/window/cards'
import { longConversation } from '../test/window/conversation'
import { Gallery } from '../test/window/run/gallery'
import { PUSHES, pushCards } from './push-cards'
import type { BenchRow } from './row'
import { FRAME_MS, slowest, taskTimes } from './tasks'

const SESSIONS = 20
/** Eight presses a second. */
const PRESS_MS = 125

export const rows: BenchRow[] = [
  {
    name: 'walking with ↓ past 20 conversations of 10,000 events, from each press to the painted focus, against empty ones',
    aim: 1.5,
    async prepare() {
      const galleries = await Promise.all([Gallery.open(), Gallery.open()])
      const [long, empty] = await Promise.all(
        galleries.map((gallery, index) => openFirst(gallery, index === 0 ? 10_000 : 0)),
      )
      return {
        ours: () => walk(long!),
        bare: () => walk(empty!),
        dispose: () => Promise.all(galleries.map(gallery => gallery.close())),
      }
    },
  },
  pushed('in the list of the room', async () => {}),
  pushed('beside an open session', async page => {
    await page.locator('[data-row="session"]').first().click()
    await page.locator('[data-opened]').waitFor()
  }),
]

function pushed(where: string, prepare: (page: Page) => Promise<void>): BenchRow {
  return {
    name: `200 cards pushed 50 times a second ${where}: the longest task but one in a hundred, against a frame`,
    aim: 1,
    async prepare() {
      const gallery = await Gallery.open()
      const page = await gallery.show('root/app', { theme: 'paper', motion: true })
      await page.evaluate(cards => window.fake.push('onCards', cards), manyCards(200))
      await prepare(page)
      return {
        ours: async () => slowest(await taskTimes(page, () => pushCards(page)), PUSHES),
        bare: async () => FRAME_MS,
        dispose: () => gallery.close(),
      }
    },
  }
}

async function openFirst(gallery: Gallery, events: number): Promise<Page> {
  const page = await gallery.show('root/app', { theme: 'paper', motion: true })
  const cards = Array.from({ length: SESSIONS + 1 }, (_, i) =>
    makeCard({ sessionId: `s${i}`, title: `Session ${i}`, firstRequest: 'Go on' }),
  )
  await page.evaluate(
    ([all, text]) => {
      window.fake.answer({ historyPacked: new TextEncoder().encode(text) })
      window.fake.push('onCards', all)
    },
    [cards, JSON.stringify(longConversation(events))] as const,
  )
  await page.click('[data-session-id="s0"]')
  await page.locator('[data-session-id="s0"][data-opened]').waitFor()
  await page.waitForTimeout(1000)
  return page
}

/** The milliseconds of one press, taken over the way down and back. */
async function walk(page: Page): Promise<number> {
  await page.evaluate(() => {
    const waits: number[] = []
    Object.assign(window, { waits })
    window.addEventListener(
      'keydown',
      ({ timeStamp }) => {
        requestAnimationFrame(() => setTimeout(() => waits.push(performance.now() - timeStamp)))
      },
      { capture: true },
    )
  })
  const presses: Promise<void>[] = []
  for (const key of ['ArrowDown', 'ArrowUp']) {
    for (let i = 0; i < SESSIONS; i++) {
      // The user's hands don't wait for the page either.
      presses.push(page.keyboard.press(key))
      await new Promise(next => setTimeout(next, PRESS_MS))
    }
  }
  await Promise.all(presses)
  await page.waitForTimeout(1000)
  const waits = await page.evaluate(() => (window as unknown as { waits: number[] }).waits)
  return waits.reduce((a, b) => a + b, 0) / waits.length
}
