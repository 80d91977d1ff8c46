import { manyCards } from '../test/window/cards'
import { Gallery } from '../test/window/run/gallery'
import { PUSHES, pushCards } from './push-cards'
import type { BenchRow } from './row'
import { FRAME_MS, slowest, taskTimes } from './tasks'

// The gallery is built as this says, and React's checks for developers take most of a redraw.
process.env.NODE_ENV = 'production'

export const rows: BenchRow[] = [
  {
    name: '200 cards pushed 50 times a second: the longest task but one in a hundred, against a frame',
    aim: 1,
    async prepare() {
      const gallery = await Gallery.open()
      const page = await gallery.show('root/app', { motion: true })
      await page.evaluate(cards => window.fake.answer({ listSessions: cards }), manyCards(200))
      return {
        ours: async () => slowest(await taskTimes(page, () => pushCards(page)), PUSHES),
        bare: async () => FRAME_MS,
        dispose: () => gallery.close(),
      }
    },
  },
  {
    name: 'memory after 50 long conversations, against that after 15',
    aim: 1.05,
    async prepare() {
      const gallery = await Gallery.open()
      return {
        ours: () => heapAfter(gallery, 50),
        bare: () => heapAfter(gallery, 15),
        dispose: () => gallery.close(),
      }
    },
  },
]

/** In megabytes. */
async function heapAfter(gallery: Gallery, conversations: number): Promise<number> {
  const page = await gallery.show('root/app')
  await page.evaluate(async count => {
    const events = Array.from({ length: 10_000 }, (_, i) => ({
      kind: 'assistant_text',
      text: `Line ${i} of a long conversation, as long as such lines are.`,
    }))
    const packed = new TextEncoder().encode(JSON.stringify(events))
    window.fake.answer({ historyPacked: packed })
    const cards = await window.quorl.listSessions()
    const all = Array.from({ length: count }, (_, i) => ({ ...cards[0]!, sessionId: `long-${i}` }))
    window.fake.push('onCards', all)
    for (const card of all) {
      window.fake.push('onOpenSession', card.sessionId)
      await new Promise(resolve => setTimeout(resolve, 50))
    }
  }, conversations)
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  const { usedSize } = await session.send('Runtime.getHeapUsage')
  await session.detach()
  return usedSize / 1e6
}
