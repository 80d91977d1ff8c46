import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../../test/window/run/for-tests'

const gallery = openGallery()
const { calls, hold, settle, change } = gallery
let page: Page

const panel = () => page.locator('[data-panel="session"]')
const model = (value: string) => page.locator(`[data-model-option="${value}"]`)
const box = () => page.locator('[data-composer] textarea')
const toasts = () => page.locator('[data-toast]').count()
const write = async (text: string) => {
  await box().fill(text)
  await page.keyboard.press('Meta+Enter')
}

test('a bare /model opens the panel and is neither held nor sent; one with a value goes on', async () => {
  page = await gallery.show('session/held')
  await write(' /model ')
  expect(await panel().getAttribute('data-panel-anchor')).toBe('composer')
  expect(await box().inputValue()).toBe('')
  // The same button closes it wherever it is open.
  await page.click('.session-model')
  expect(await panel().count()).toBe(0)
  expect(await calls('addPending')).toEqual([])
  await write('/model opus')
  expect(await calls('addPending')).toEqual([['shown', '/model opus']])
})

test('one switch at a time; what is refused leaves the list as it was', async () => {
  page = await gallery.show('model/panel')
  await hold('setModel')
  await model('haiku').click()
  expect(await page.locator('[data-model-option]:enabled').count()).toBe(0)
  expect(await model('haiku').locator('[data-model-switching]').count()).toBe(1)
  await settle({ ok: false, error: null })
  await panel().getByText('Could not switch (reason unknown)').waitFor()
  await model('opus').click()
  await settle({ ok: true, error: null })
  await page.getByText('Switched the model to Opus 5.5').waitFor()
  expect(await panel().count()).toBe(0)
  // Whoever has chosen goes on writing.
  expect(await box().evaluate(field => field === document.activeElement)).toBe(true)
})

test('an answer that comes late closes no other session’s panel', async () => {
  page = await gallery.show('model/panel')
  await hold('setModel')
  await model('haiku').click()
  await page.evaluate(() => window.fake.push('onOpenSession', 'other'))
  await page.getByRole('heading', { name: 'Search finds archived orders' }).waitFor()
  await settle({ ok: true, error: null })
  await gallery.painted()
  expect(await panel().count()).toBe(1)
  expect(await toasts()).toBe(0)
})

test('a session that wakes up under the panel is asked itself, whatever was asked before', async () => {
  page = await gallery.show('model/unreadable')
  await panel().getByText('The request timed out').waitFor()
  await hold('cachedModels')
  await change({ state: 'dormant' })
  await expect.poll(() => calls('cachedModels')).toHaveLength(1)
  expect(await page.locator('[data-effort-option]').count()).toBe(0)
  await change({ state: 'waiting_input' })
  await panel().getByText('The request timed out').waitFor()
  await settle([])
  await gallery.painted()
  expect(await panel().getByText('The request timed out').count()).toBe(1)
  expect(await page.locator('[data-effort-option]').count()).toBe(7)
})

test('the panel lies over the branch’s drawer, and an Escape closes it first', async () => {
  page = await gallery.show('branch/asked', { width: 940 })
  const drawer = page.locator('[data-sub="drawer"]')
  await drawer.waitFor()
  await page.click('.session-model')
  await page.evaluate(() => window.fake.answer({ setEffort: { ok: false, error: 'No' } }))
  await page.click('[data-effort-option="ultracode"]')
  await panel().getByText('Could not set effort to ultracode (No)').waitFor()
  await page.keyboard.press('Escape')
  expect(await panel().count()).toBe(0)
  expect(await drawer.count()).toBe(1)
})
