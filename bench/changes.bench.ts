import type { Page } from 'playwright-core'
import { Gallery } from '../test/window/run/gallery'
import type { BenchRow } from './row'

// The gallery is built as this says, and React's checks for developers take most of a redraw.
process.env.NODE_ENV = 'production'

export const rows: BenchRow[] = [
  opening('20,000 changed lines in one hunk', 1, 20_000),
  opening('20,000 changed lines in 1,000 hunks', 1000, 20),
]

/** From the press on a file until its first rows are painted, against a file of 120 lines. */
function opening(name: string, hunks: number, lines: number): BenchRow {
  return {
    name: `unfolding a file of ${name}, until its first rows are painted, against one of 120 lines`,
    aim: 1.5,
    async prepare() {
      const gallery = await Gallery.open()
      const page = await gallery.show('changes/none', { motion: true })
      const text = diffOf('large.ts', hunks, lines) + diffOf('small.ts', 1, 120)
      await page.evaluate(diff => {
        window.fake.answer({ getDiff: { text: diff, notice: null } })
      }, text)
      await page.click('[data-tab="changes"]')
      await page.click('[data-station="local"]')
      await unfold(page, 'small.ts')
      return {
        ours: () => unfold(page, 'large.ts'),
        bare: () => unfold(page, 'small.ts'),
        dispose: () => gallery.close(),
      }
    },
  }
}

const TIMES = 5

/**
 * In milliseconds, the best of several: what else the machine does comes on top. The page itself looks
 * at the clock, because the next rows follow at once.
 */
async function unfold(page: Page, name: string): Promise<number> {
  const bar = page.locator('[data-diff="file"]', { hasText: name })
  await bar.waitFor()
  return bar.evaluate(async (element: HTMLElement, times) => {
    const taken: number[] = []
    for (let i = 0; i < times; i++) {
      await new Promise(requestAnimationFrame)
      const start = performance.now()
      const painted = new Promise(done => requestAnimationFrame(() => setTimeout(done)))
      element.click()
      await painted
      taken.push(performance.now() - start)
      if (!document.querySelector('[data-diff="line"]')) throw new Error('No row was painted')
      element.click()
      await new Promise(done => setTimeout(done, 100))
    }
    return Math.min(...taken)
  }, TIMES)
}

function diffOf(name: string, hunks: number, lines: number): string {
  const parts = Array.from({ length: hunks }, (_, hunk) => {
    const start = hunk * lines * 2 + 1
    const added = Array.from(
      { length: lines },
      (_, line) => `+  if (order.lines[${line}] > ${hunk}) return 'the total of ${line}' // once`,
    )
    return [`@@ -${start},0 +${start},${lines} @@`, ...added].join('\n')
  })
  return `diff --git a/${name} b/${name}\n--- a/${name}\n+++ b/${name}\n${parts.join('\n')}\n`
}
