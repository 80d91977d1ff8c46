import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from './kit'
import { sessionsOn } from './sessions-on'

/**
 * The buttons and fields of which a part moves the window on a Mac when it is pressed, and how much.
 * Electron adds up the boxes of all that is drawn, also of what is transparent, in the order of the
 * tree: `drag` adds to the region and `no-drag` takes away.
 */
function dragged(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const seen = [...document.body.querySelectorAll('*')].filter(
      element => element.checkVisibility({ visibilityProperty: true }) && !element.closest('svg *'),
    )
    const regions = seen.flatMap(element => {
      const { display, appRegion } = getComputedStyle(element) as CSSStyleDeclaration & {
        appRegion: string
      }
      // Text that runs on in a line has no box.
      if (display === 'inline' || display === 'contents' || appRegion === 'none') return []
      return [{ box: element.getBoundingClientRect(), drags: appRegion === 'drag' }]
    })
    if (!regions.some(({ drags }) => drags)) return ['Nothing moves the window']
    const movesAt = (x: number, y: number) =>
      regions.findLast(
        ({ box }) => x >= box.left && x < box.right && y >= box.top && y < box.bottom,
      )?.drags === true
    return seen
      .filter(element => element.matches('button, a, input, textarea, select, summary, [tabindex]'))
      .flatMap(element => {
        const { left, top, width, height } = element.getBoundingClientRect()
        const steps = [...Array(20).keys()].map(step => (step + 0.5) / 20)
        const moving = steps
          .flatMap(x => steps.map(y => movesAt(left + x * width, top + y * height)))
          .filter(Boolean).length
        const name = element.getAttribute('aria-label') ?? element.textContent
        return moving === 0 ? [] : [`${name}: ${moving / 4} %`]
      })
  })
}

journey('on a Mac no press on a button moves the window', async kit => {
  const { repo } = kit.clone()
  const page = await kit.attach(await kit.start())
  const { quorl, launch, tell } = sessionsOn(page)
  const stopped = [await launch(repo), await launch(repo)]
  for (const id of stopped) await tell(id, 'Go on until there is a connection error')
  const open = await launch(repo)

  const found: Record<string, string[]> = {}
  for (const layout of ['old', 'new']) {
    await quorl.setNextUi(layout === 'new')
    await page.reload()
    // In both lists, and in the new layout also beside an open session.
    const resumeAll = page.getByRole('button', { name: 'Resume all' })
    await resumeAll.waitFor()
    found[`${layout} list`] = await dragged(page)
    await page.locator(`[data-session-id="${open}"]`).first().click()
    await page.locator('[data-composer]').waitFor()
    if (layout === 'new') await resumeAll.waitFor()
    found[`${layout} session`] = await dragged(page)
  }
  expect(found).toEqual({ 'old list': [], 'old session': [], 'new list': [], 'new session': [] })
})
