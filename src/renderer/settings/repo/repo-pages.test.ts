import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../../test/window/run/for-tests'
import { inputMethod } from '../../../../test/window/run/input-method'

const gallery = openGallery()
let page: Page

const show = async (scene: string) => {
  page = await gallery.show(`repo-pages/${scene}`)
}
const go = (to: string) => page.locator(`[data-go="${to}"]`).click()
const rowsOf = (kind: 'files' | 'commands') =>
  page
    .locator(`[data-repo-setup-row="${kind}"]`)
    .evaluateAll(all => all.map(input => (input as HTMLInputElement).value))
const checked = () => page.locator('[aria-checked="true"] .repo-choice-name').allInnerTexts()
const handle = (name: string, value: string) => page.locator(`[data-${name}="${value}"]`)

test('a list is written by keyboard alone, also in Japanese', async () => {
  await show('setup')
  await page.locator('[data-repo-setup-row="files"]').first().focus()
  await gallery.press('Enter')
  await page.keyboard.type('a b')
  expect(await rowsOf('files')).toEqual(['.env', 'a b', 'certs/'])
  await gallery.press('Backspace', 'Backspace', 'Backspace', 'Backspace', 'End')
  await page.keyboard.type('!')
  expect(await rowsOf('files')).toEqual(['.env!', 'certs/'])

  const ime = await inputMethod(page)
  await ime.compose('証明書')
  await gallery.press('Enter')
  expect(await rowsOf('files')).toHaveLength(2)
})

test('who has submodules is told how to fill them, until they do', async () => {
  await show('setup')
  await go('account')
  await page.evaluate(() => window.fake.answer({ hasSubmodules: true }))
  await go('setup')
  await handle('repo-setup', 'submodules').waitFor()
  await page.locator('[data-repo-setup-add="commands"]').click()
  await page.keyboard.type('git submodule update --init')
  await expect.poll(() => handle('repo-setup', 'submodules').count()).toBe(0)
})

test('rows wait while another page is open, and go with their repository', async () => {
  await show('setup')
  await page.locator('[data-repo-setup-add="commands"]').click()
  await page.keyboard.type('make')
  await go('account')
  await go('setup')
  expect(await rowsOf('commands')).toEqual(['pnpm install', 'pnpm build:icons', 'make'])
  await page.locator('[data-other]').click()
  await expect.poll(() => rowsOf('commands')).toEqual(['pnpm install', 'pnpm build:icons'])
})

test('a draft fills the lists, and keeps what was written meanwhile', async () => {
  await show('setup')
  await gallery.hold('draftRepoSetup')
  await handle('repo-setup-draft', 'run').click()
  await page.locator('[data-repo-setup-add="files"]').click()
  await page.keyboard.type('.npmrc')
  const setup = { files: ['.env'], commands: ['make'] }
  await gallery.settle({ ok: true, setup, notes: ['Choose a profile'] })
  await handle('repo-setup-draft', 'note').getByText('Choose a profile').waitFor()
  expect([await rowsOf('files'), await rowsOf('commands')]).toEqual([['.env', '.npmrc'], ['make']])
  expect(await gallery.calls('saveRepoSetup')).toEqual([])
  expect(await gallery.calls('cancelRepoSetupDraft')).toEqual([])
})

test('a draft that found nothing says so, and leaves the lists as they are', async () => {
  await show('setup')
  await gallery.hold('draftRepoSetup')
  await handle('repo-setup-draft', 'run').click()
  await gallery.settle({ ok: true, setup: { files: [], commands: [] }, notes: [] })
  await handle('repo-setup-draft', 'done').getByText('Nothing to prepare was found').waitFor()
  expect(await rowsOf('files')).toEqual(['.env', 'certs/'])
})

test('leaving the page ends its draft, whose answer changes nothing', async () => {
  await show('setup')
  await gallery.hold('draftRepoSetup')
  await handle('repo-setup-draft', 'run').click()
  await gallery.change({ title: 'Drawn again' })
  await gallery.painted()
  expect(await gallery.calls('cancelRepoSetupDraft')).toHaveLength(0)
  await go('github')
  expect(await gallery.calls('cancelRepoSetupDraft')).toHaveLength(1)
  await gallery.settle({ ok: true, setup: { files: [], commands: [] }, notes: [] })
  await go('setup')
  expect(await rowsOf('files')).toEqual(['.env', 'certs/'])
})

test('a refused choice is taken back, and explained on its own page only', async () => {
  await show('account')
  await gallery.hold('setRepoAccount')
  await page.locator('[data-account-choice="b"]').click()
  expect(await checked()).toEqual([expect.stringContaining('studio-kanda')])
  await go('browser')
  await gallery.settle({ ok: false, reason: 'The disk is full' })
  await gallery.painted()
  expect(await page.getByText('The disk is full').count()).toBe(0)
  await go('account')
  await handle('repo-settings', 'error').getByText('The disk is full').waitFor()
  expect(await checked()).toEqual(['Acme (default)'])
})

test('a linked GitHub user who has logged out is shown, and can’t be pressed', async () => {
  await show('github')
  const missing = handle('github-user', 'taro-old')
  expect(await missing.isDisabled()).toBe(true)
  expect(await missing.getAttribute('aria-checked')).toBe('true')
  await handle('github-user', '').click()
  expect(await gallery.calls('setRepoGithub')).toEqual([['/home/sample/code/acme/shop', '']])
})

test('while nobody knows whom a repository was linked to, nothing is chosen, not even no link', async () => {
  await show('github-lost')
  await page.getByRole('alert').getByText('Choose its GitHub account again').waitFor()
  expect(await checked()).toEqual([])
  await handle('github-user', '').click()
  expect(await gallery.calls('setRepoGithub')).toEqual([['/home/sample/code/acme/shop', '']])
})

test('a GitHub login waits on other pages; a cancelled one never answers', async () => {
  await show('github')
  await gallery.hold('finishGithubLogin')
  await handle('repo-github', 'add').click()
  await handle('repo-github', 'code').getByText('WDJB-MJHT').waitFor()
  await go('browser')
  await go('github')
  await handle('repo-github', 'cancel').click()
  await handle('repo-github', 'add').click()
  await handle('repo-github', 'code').waitFor()
  await gallery.settle({ ok: true, user: 'first', warning: null })
  await gallery.painted()
  expect(await handle('repo-github', 'login-done').count()).toBe(0)
  const warning = 'Could not switch back'
  await gallery.settle({ ok: true, user: 'second', warning })
  await handle('repo-github', 'login-done').getByText('second').waitFor()
  await handle('repo-github', 'login-warning').getByText(warning).waitFor()
  expect(await gallery.calls('cancelGithubLogin')).toHaveLength(1)

  await handle('repo-github', 'add').click()
  await handle('repo-github', 'code').waitFor()
  await page.locator('[data-other]').click()
  await expect.poll(() => gallery.calls('cancelGithubLogin')).toHaveLength(2)
})

test('the browsers are looked at anew on each visit; profiles belong to one of them', async () => {
  await show('browser')
  await handle('profile-dir', 'Profile 7').getByText('Choose again').waitFor()
  const before = (await gallery.calls('repoBrowser')).length
  await go('account')
  await go('browser')
  await expect.poll(async () => (await gallery.calls('repoBrowser')).length).toBe(before + 1)
  await gallery.hold('setRepoBrowser')
  await handle('browser-id', 'com.google.Chrome').click()
  expect(await checked()).toEqual(['Google Chrome', expect.stringContaining('Profile 7')])
  await handle('browser-id', 'com.apple.Safari').click()
  expect(await handle('repo-browser', 'profile').count()).toBe(0)
  await handle('browser-id', 'com.google.Chrome').click()
  expect(await checked()).toEqual(['Google Chrome', 'Default (last used profile)'])
})

test('the member limit goes in steps, and no further than it may', async () => {
  await show('team')
  const value = page.locator('[data-repo-team-max]')
  await handle('repo-team-max-step', 'up').click()
  await handle('repo-team-max-step', 'up').click()
  expect(await value.innerText()).toBe('12')
  expect((await gallery.calls('setTeamMaxMembers')).map(([, limit]) => limit)).toEqual([11, 12])
  await page.evaluate(() => window.fake.answer({ teamMaxMembers: 20 }))
  await page.locator('[data-other]').click()
  await expect.poll(() => value.innerText()).toBe('20')
  expect(await handle('repo-team-max-step', 'up').isDisabled()).toBe(true)
})

test('a switch is turned at once, and back when it isn’t saved', async () => {
  await show('merge')
  await page.evaluate(() => window.fake.answer({ setMergeBy: { ok: false, reason: '' } }))
  await handle('repo-merge', 'human').click()
  await page.getByText('Could not save the settings').waitFor()
  expect(await handle('repo-merge', 'human').getAttribute('aria-pressed')).toBe('false')
  expect((await gallery.calls('setMergeBy')).map(([, by]) => by)).toEqual(['host'])
})

test('the drawer lists what counts, for any repository that is picked', async () => {
  await show('drawer')
  const pages = page.locator('[data-repo-settings-tab]')
  expect(await pages.evaluateAll(all => all.map(it => it.dataset.repoSettingsTab))).toEqual([
    'setup',
    'account',
    'github',
    'browser',
    'mail',
    'merge',
    'team',
    'remote',
    'instructions',
  ])
  const field = page.locator('[data-settings="repo-pick"]')
  await field.locator('button').click()
  await gallery.press('Escape')
  expect(await field.innerText()).toBe('acme/shop')
  await field.locator('button').click()
  await page.keyboard.type('/home/sample/code/acme/site')
  await gallery.press('Enter')
  expect(await field.innerText()).toBe('acme/site')
  await expect
    .poll(async () => (await gallery.calls('repoGithub')).at(-1))
    .toEqual(['/home/sample/code/acme/site'])

  // What was picked stays chosen, whatever the screen shows.
  await page.locator('[data-settings-scope="app"]').click()
  await page.locator('[data-settings-scope="repo"]').click()
  expect(await field.innerText()).toBe('acme/site')
  expect(await page.locator('[data-settings-page]').getAttribute('data-settings-page')).toBe(
    'repo:setup',
  )
})

test('without any session the drawer asks for the repository', async () => {
  await show('unnamed')
  await page.getByText('Choose a repository to see its settings').waitFor()
  await page.locator('[data-settings="repo-pick"] input').fill('/home/sample/code/acme/site')
  await gallery.press('Enter')
  await page.locator('[data-repo-setup="save"]').waitFor()
})

test('a press beside the drawer closes it and presses nothing, unless a draft or typed lines would go', async () => {
  page = await gallery.show('dialogs/list')
  const card = page.locator('.card').first()
  const beside = () => page.mouse.click(60, 300)
  const settings = page.locator('[data-settings="drawer"]')
  await card.waitFor()
  await page.evaluate(() => window.fake.answer({ repoSetup: { files: [], commands: [] } }))
  await page.click('[data-setup="open"]')
  await beside()
  await settings.waitFor({ state: 'detached' })
  expect(await card.count()).toBe(1)

  await page.click('[data-setup="open"]')
  await page.click('[data-settings-scope="repo"]')
  await gallery.hold('draftRepoSetup')
  await handle('repo-setup-draft', 'run').click()
  await beside()
  await gallery.painted()
  expect(await gallery.calls('cancelRepoSetupDraft')).toHaveLength(0)
  await gallery.settle({ ok: true, setup: { files: [], commands: [] }, notes: [] })
  await page.locator('[data-repo-setup-add="commands"]').click()
  await page.keyboard.type('make')
  await beside()
  expect(await rowsOf('commands')).toContain('make')
  await gallery.press('Escape')
  await page.getByText('The setup you typed was not saved').waitFor()
})
