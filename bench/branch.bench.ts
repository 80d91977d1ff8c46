import type { Page } from 'playwright-core'
import { longConversation } from '../test/window/conversation'
import { Gallery } from '../test/window/run/gallery'
import type { BenchRow } from './row'
import { FRAME_MS, slowest, taskTimes } from './tasks'

const TIMES = 200

export const rows: BenchRow[] = [
  {
    name: 'a line arriving in a conversation of 100,000, or in its branch, open beside it: the longest task but one in a hundred, against a frame',
    aim: 1,
    async prepare() {
      const gallery = await Gallery.open()
      const page = await gallery.show('root/app', { motion: true })
      await page.evaluate(
        async ([history, branch]) => {
          const asked = branch.map((event, seq) => ({ seq, event }))
          window.fake.answer({
            historyPacked: new TextEncoder().encode(history),
            openSub: { events: asked, state: 'running', forkedAtTurn: 1, error: null },
          })
          const [card] = await window.quorl.listSessions()
          window.fake.push('onOpenSession', card!.sessionId)
        },
        [JSON.stringify(longConversation(100_000)), longConversation(10_000)] as const,
      )
      await page.locator('.session-body [data-vrow]').first().waitFor({ timeout: 120_000 })
      await page.click('[data-sub="open"]')
      await page.locator('[data-sub="drawer"] [data-vrow]').first().waitFor()
      let line = 10_000
      return {
        ours: async () => {
          line += TIMES
          return slowest(await taskTimes(page, () => speak(page, line)), 2 * TIMES)
        },
        bare: async () => FRAME_MS,
        dispose: () => gallery.close(),
      }
    },
  },
]

function speak(page: Page, from: number): Promise<void> {
  return page.evaluate(
    async ([first, count]) => {
      const [card] = await window.quorl.listSessions()
      for (let i = 0; i < count; i++) {
        const event = { kind: 'assistant_text', text: `**Line ${i}** of an answer.` } as const
        window.fake.push('onChatAppend', card!.sessionId, { seq: -1, event })
        await new Promise(resolve => setTimeout(resolve, 20))
        window.fake.push('onSubAppend', card!.sessionId, { seq: first + i, event })
        await new Promise(resolve => setTimeout(resolve, 20))
      }
    },
    [from, TIMES] as const,
  )
}
