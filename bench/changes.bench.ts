import type { Page } from 'playwright-core'
import { Gallery } from '../test/window/run/gallery'
import type { BenchRow } from './row'
import { taskTimes } from './tasks'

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

/** How long the page works. What else the machine does isn't in it. */
async function unfold(page: Page, name: string): Promise<number> {
  const bar = page.locator('[data-diff="file"]', { hasText: name })
  await bar.waitFor()
  const times = await taskTimes(page, () =>
    bar.evaluate(async element => {
      ;(element as HTMLElement).click()
      while (!document.querySelector('[data-diff="line"]')) await new Promise(requestAnimationFrame)
      await new Promise(painted => requestAnimationFrame(() => setTimeout(painted)))
    }),
  )
  await bar.click()
  await page.locator('[data-diff="line"]').first().waitFor({ state: 'detached' })
  return times.reduce((sum, time) => sum + time, 0)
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
