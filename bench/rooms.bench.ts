import type { Page } from 'playwright-core'
import { makeCard } from '../test/window/cards'
import { longConversation } from '../test/window/conversation'
import { Gallery } from '../test/window/run/gallery'
import type { BenchRow } from './row'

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
]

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

/** The median in milliseconds of all presses; the way back is as long. */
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
  for (const key of ['ArrowDown', 'ArrowUp']) {
    for (let i = 0; i < SESSIONS; i++) {
      const next = page.waitForTimeout(PRESS_MS)
      await page.keyboard.press(key)
      await next
    }
  }
  const waits = await page.evaluate(() => (window as unknown as { waits: number[] }).waits)
  console.log(waits.map(w => w.toFixed(0)).join(' '))
  return waits.reduce((a, b) => a + b, 0) / waits.length
}
