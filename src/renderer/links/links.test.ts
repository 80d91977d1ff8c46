import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../test/window/run/for-tests'

const gallery = openGallery()
let page: Page

const opened = () => page.evaluate(() => window.fake.callsOf('openLink'))

test('a link opens in the browser of its repository, from dialogs too', async () => {
  page = await gallery.show('try/links')
  const press = (
    id: string,
    options: { metaKey?: boolean; shiftKey?: boolean; button?: number } = {},
  ) =>
    page.evaluate(
      ([target, init]) => {
        const click = new MouseEvent('click', { bubbles: true, cancelable: true, ...init })
        // The platform would act on whatever is left to it.
        window.addEventListener('click', event => event.preventDefault(), { once: true })
        document.querySelector(target)?.dispatchEvent(click)
      },
      [id, options] as const,
    )
  await press('#plain')
  await press('#team b')
  await press('#inside')
  await press('#ref')
  await press('#ref', { metaKey: true })
  for (const left of [{ metaKey: true }, { shiftKey: true }, { button: 1 }])
    await press('#plain', left)
  await press('#ref', { button: 1 })
  await press('#mail')
  await press('#nowhere')
  await page.waitForSelector('[data-toast=error]')
  expect(await page.locator('[data-toast]').textContent()).toBe('No such place')
  expect(await opened()).toEqual([
    ['HTTPS://x.example/', '/a/shop'],
    ['https://y.example/', '/a/team'],
    ['https://z.example/', '/a/shop'],
    ['https://github.com/acme/shop/issues/12', '/a/shop'],
    ['https://github.com/acme/shop/issues/12', '/a/shop'],
  ])

  // Until the browser is in front, the window says that it is on its way.
  const output = page.locator('output')
  expect(await output.textContent()).toBe('opening')
  await page.evaluate(() => window.dispatchEvent(new Event('blur')))
  await page.waitForFunction(() => document.querySelector('output')?.textContent === 'still')
})
