import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../../test/window/run/for-tests'
import { noOriginView } from '../../../shared/instructions/repo-instructions'

const gallery = openGallery()
let page: Page

const show = async (scene: string) => {
  page = await gallery.show(`instructions/${scene}`)
}
const section = (name: string) => page.locator(`[data-instructions-section="${name}"]`)
const textOf = async (selector: string) => (await page.locator(selector).innerText()).split('\n')

test('the page says what is always read, how much it weighs and how to change it', async () => {
  await show('page')
  expect(await section('premise').innerText()).toContain('96 chars')
  expect(await textOf('[data-instructions-section="rules"] header')).toEqual([
    'Rules',
    '3',
    '344 chars',
  ])
  const names = page.locator('[data-repo-rule]')
  expect(await names.evaluateAll(all => all.map(it => it.getAttribute('data-repo-rule')))).toEqual([
    'api',
    'prices',
    'translations-of-everything-that-a-customer-can-read-or-hear',
  ])
  await page.getByText('Ask Claude in a conversation to change them').waitFor()
})

test('a rule is unfolded in place of its gist', async () => {
  await show('page')
  const rule = page.locator('[data-repo-rule="api"]')
  await rule.locator('[data-repo-rule-toggle]').focus()
  await gallery.press('Enter')
  await rule.locator('#rule-body-api b', { hasText: 'Errors are values.' }).waitFor()
  expect(await rule.locator('[data-repo-rule-body]').count()).toBe(0)
  await page.locator('[data-repo-rule="prices"] button').click()
  expect(await page.locator('[data-repo-rule-md]').count()).toBe(2)
})

test('a version is read when it is unfolded, and again after a failure', async () => {
  await show('page')
  const version = page.locator('[data-history-rev="51be09d7"]')
  const button = version.locator('button')
  await button.click()
  await version.getByText('Could not read the diff').waitFor()
  await page.evaluate(() =>
    window.fake.answer({
      repoInstructionsDiff: 'diff --git a/CLAUDE.md b/CLAUDE.md\n@@ -1 +1 @@\n-Old.\n+New.\n',
    }),
  )
  await button.click()
  await button.click()
  await version.locator('.diff-line.added', { hasText: 'New.' }).waitFor()
  expect(await version.locator('code').allInnerTexts()).toEqual(['51be09d7', 'CLAUDE.md'])
  expect(await gallery.calls('repoInstructionsDiff')).toHaveLength(2)
})

test('nothing of one repository is left on the page of another', async () => {
  await show('page')
  await page.locator('[data-repo-rule="api"] button').click()
  await gallery.hold('repoInstructions')
  await page.locator('[data-other]').click()
  await page.locator('.spin').waitFor()
  expect(await page.locator('.instructions').count()).toBe(0)
  await gallery.settle({ ...noOriginView(), key: 'acme/notes', claudeMd: 'Notes.' })
  await section('claude-md').getByText('Notes.').waitFor()
  expect(await section('premise').count()).toBe(0)
})

test.each([
  ['none', 'No rules yet'],
  ['none', 'has a hand-placed CLAUDE.md'],
  ['no-origin', 'no readable origin'],
  ['unreadable', 'EACCES: permission denied'],
])('%s: %s', async (scene, text) => {
  await show(scene)
  await page.getByText(text).waitFor()
  expect(await page.locator('[data-instructions="map"]').count()).toBe(scene === 'none' ? 1 : 0)
})
