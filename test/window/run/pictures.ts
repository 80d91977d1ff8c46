import type { Page } from 'playwright-core'

/**
 * How often the browser sets out to draw the page in so many milliseconds. It also counts when the
 * picture then turns out to be the same as the last one: that costs nearly as much.
 */
export async function picturesIn(page: Page, ms: number): Promise<number> {
  const session = await page.context().newCDPSession(page)
  let pictures = 0
  session.on('Tracing.dataCollected', ({ value }) => {
    for (const { name } of value as { name?: string }[]) {
      if (name === 'Scheduler::BeginFrame') pictures++
    }
  })
  await session.send('Tracing.start', { traceConfig: { includedCategories: ['cc'] } })
  await page.waitForTimeout(ms)
  const complete = new Promise(resolve => session.once('Tracing.tracingComplete', resolve))
  await session.send('Tracing.end')
  await complete
  await session.detach()
  return pictures
}
