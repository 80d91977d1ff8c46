import type { Page } from 'playwright-core'
import { longConversation } from '../test/window/conversation'
import { Gallery } from '../test/window/run/gallery'
import type { BenchRow } from './row'
import { FRAME_MS, slowest, taskTimes } from './tasks'

const TIMES = 200

export const rows: BenchRow[] = [
  {
    name: 'a reply arriving in a conversation of 100,000 with the analysis open: the longest task but one in a hundred, against a frame',
    aim: 1,
    async prepare() {
      const gallery = await Gallery.open()
      const page = await gallery.show('root/app', { motion: true })
      await page.evaluate(
        async events => {
          window.fake.answer({ historyPacked: new TextEncoder().encode(events) })
          const [card] = await window.quorl.listSessions()
          window.fake.push('onOpenSession', card!.sessionId)
        },
        JSON.stringify(longConversation(100_000)),
      )
      await page.click('[data-tab="analysis"]')
      await page.getByText('Instruction 4546').waitFor({ timeout: 120_000 })
      return {
        ours: async () => slowest(await taskTimes(page, () => reply(page)), TIMES),
        bare: async () => FRAME_MS,
        dispose: () => gallery.close(),
      }
    },
  },
]

/** Each is the heaviest so far, so that every bar of the list becomes shorter. */
function reply(page: Page): Promise<void> {
  return page.evaluate(async count => {
    const [card] = await window.quorl.listSessions()
    for (let i = 0; i < count; i++) {
      const usage = { inputTokens: i, cacheCreationTokens: 0, cacheReadTokens: 90_000 }
      const event = { kind: 'assistant_text', text: `Line ${i} of an answer.`, usage } as const
      window.fake.push('onChatAppend', card!.sessionId, { seq: -1, event })
      await new Promise(resolve => setTimeout(resolve, 20))
    }
  }, TIMES)
}
