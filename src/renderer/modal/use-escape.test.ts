import { expect, test } from 'vitest'
import { openGallery } from '../../../test/window/run/for-tests'

const gallery = openGallery()

test('Escape closes one thing: what the hands are on, or else the drawer', async () => {
  const page = await gallery.show('composer/escape')
  const box = page.locator('[data-composer] textarea')
  const open = async () => ({
    drawer: await page.locator('.drawer').isVisible(),
    menu: await page.locator('[data-slash-menu]').isVisible(),
    dialog: await page.locator('[data-modal]').isVisible(),
  })
  const after = async (focus: string) => {
    await page.focus(focus)
    await page.keyboard.press('Escape')
    return open()
  }

  await box.fill('/re')
  expect(await open()).toEqual({ drawer: true, menu: true, dialog: false })
  expect(await after('textarea')).toEqual({ drawer: true, menu: false, dialog: false })
  for (const place of ['textarea', '#menu', '#own']) {
    expect(await after(place), place).toMatchObject({ drawer: true })
  }
  await page.click('#button')
  await page.keyboard.press('Escape')
  expect(await open()).toEqual({ drawer: true, menu: false, dialog: false })
  expect(await after('#inside')).toMatchObject({ drawer: false })

  await page.reload()
  await page.waitForSelector('.drawer')
  expect(await after('#button')).toMatchObject({ drawer: false })
})
