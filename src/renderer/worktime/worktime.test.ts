import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../test/window/run/for-tests'
import type { WorktimeSpan } from '../../shared/worktime'

const gallery = openGallery()
const { press } = gallery
let page: Page

const MINUTE = 60_000
const today = new Date()

/** Work on the second day of this month, or so many months later. */
function work(repo: string, from: number, to: number, months = 0): WorktimeSpan {
  const at = (minute: number) =>
    +new Date(today.getFullYear(), today.getMonth() + months, 2, 0, minute)
  const [start, end] = [at(from), at(to)]
  return { id: `${repo} ${from} ${months}`, sessionId: 's', repo, start, end, source: 'live' }
}
const record = (...spans: WorktimeSpan[]) =>
  page.evaluate(answer => window.fake.answer({ listWorktime: answer }), spans)
const open = () => page.click('[data-worktime="open"]')
const total = () => page.locator('[data-worktime="total"]').textContent()
const copyButton = () => page.locator('[data-worktime="copy"]')
const owner = () => page.locator('aside select')
const reload = () => page.clock.runFor(MINUTE)

test('a month of hours is copied as a table, which grows while somebody works', async () => {
  page = await gallery.show('overview/empty', { clock: true })
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await record(work('acme/shop', 540, 600), work('acme/api', 570, 630))
  await open()
  expect(await total()).toBe('1:30')
  const row = page.locator('[data-worktime-day]')
  expect(await row.locator('.spoken').textContent()).toMatch(
    /^\d{4}-\d\d-02 09:00–10:30 total 1:30$/,
  )
  await copyButton().click()
  await page.getByText('Copied').waitFor()
  const table = await page.evaluate(() => navigator.clipboard.readText())
  expect(table.split('\n').map(line => line.split('\t').slice(1))).toEqual([
    ['Start', 'End', 'Total'],
    ['09:00', '10:30', '1:30'],
    ['', '', '1:30'],
  ])

  await reload()
  expect(await copyButton().textContent()).toBe('Copied')
  await record(work('acme/shop', 540, 660))
  await reload()
  await page.getByText('Copy as table').waitFor()
  expect(await total()).toBe('2:00')
  // The record can't be asked for a moment: what was read stands.
  await page.evaluate(() =>
    window.fake.answer({ listWorktime: () => Promise.reject(new Error('gone')) }),
  )
  await reload()
  expect(await total()).toBe('2:00')
})

test('each month shows somebody who worked in it, until the user chooses', async () => {
  page = await gallery.show('overview/empty')
  await record(work('zoo/site', 540, 600), work('acme/shop', 540, 660, -1))
  await open()
  expect(await owner().inputValue()).toBe('zoo')
  await page.click('[data-worktime="previous"]')
  expect([await owner().inputValue(), await total()]).toEqual(['acme', '2:00'])
  await page.click('[data-worktime="next"]')
  await owner().selectOption('acme')
  await page.getByText('No work in this month').waitFor()
  expect(await copyButton().isDisabled()).toBe(true)
})

test('the keyboard goes into the drawer, and back to where it came from', async () => {
  page = await gallery.show('overview/empty')
  const handle = () =>
    page.evaluate(() => (document.activeElement as HTMLElement | null)?.dataset.worktime)
  await page.focus('[data-worktime="open"]')
  await press('Enter')
  await page.getByText('No work recorded yet').waitFor()
  expect(await handle()).toBe('close')
  await press('Tab')
  expect(await handle()).toBe('previous')
  await press('Escape')
  await page.locator('aside').waitFor({ state: 'detached' })
  expect(await handle()).toBe('open')
})
