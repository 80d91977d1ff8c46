import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import { openGallery } from '../../../test/window/run/for-tests'
import { footRepoPath } from './foot-repo-path'

const gallery = openGallery()
const { calls, change } = gallery
let page: Page

test('the foot tells of the account that pays here, and picks none of several', () => {
  const cards = ['shop', 'docs'].map(name =>
    makeCard({ sessionId: name, repoPath: `/code/${name}` }),
  )
  const docs = cards[1]?.repo ?? ''
  expect(footRepoPath([], null, '')).toBeNull()
  expect(footRepoPath(cards, null, '')).toBeNull()
  expect(footRepoPath(cards, null, docs)).toBe('/code/docs')
  expect(footRepoPath(cards, 'shop', docs)).toBe('/code/shop')
  expect(footRepoPath(cards.slice(0, 1), null, 'gone')).toBe('/code/shop')
})

test('stopped sessions are resumed while another one is open', async () => {
  page = await gallery.show('inside/menu', { theme: 'black' })
  await page.locator('[data-stopped]').getByText('2 stopped by a connection error').waitFor()
  await page.evaluate(() =>
    window.fake.answer({ resumeStopped: { sent: ['s1', 's2'], failed: [] } }),
  )
  await page.getByText('Resume all').click()
  const dialog = page.locator('[data-modal="resume-stopped"]')
  // Nothing stands still any more, and the dialog still is what the user is at.
  await change({ stopReason: null })
  await page.locator('[data-foot-notices]').waitFor({ state: 'detached' })
  await dialog.getByRole('button', { name: /Resume/ }).click()
  await dialog.waitFor({ state: 'detached' })
  expect(await calls('resumeStopped')).toEqual([['Continue', ['s1', 's2']]])
  expect(await page.locator('[data-session-inside="shown"]').count()).toBe(1)
})

test('an update asks before it interrupts, and says why it failed', async () => {
  page = await gallery.show('overview/busy', { theme: 'paper' })
  await page.evaluate(() => window.fake.answer({ runUpdate: { ok: false, reason: 'Disk full' } }))
  const notices = page.locator('[data-foot-notices]')
  await notices.getByText('Restart to update').click()
  await notices.getByText(/running\. Interrupt and update\?/).waitFor()
  expect(await calls('runUpdate')).toEqual([])
  // Enter alone interrupts nothing.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Cancel')
  await notices.getByRole('button', { name: 'Update', exact: true }).click()
  await notices.locator('[data-update]').getByText('Disk full').waitFor()
  await notices.getByText('Restart to update').waitFor()
})
