import { expect, test } from 'vitest'
import { makeAccount } from '../../../../test/window/accounts'
import { openGallery } from '../../../../test/window/run/for-tests'

const gallery = openGallery()

test.each(['vantrel', 'paper'] as const)(
  '%s: an empty list says what is missing, until it is there',
  async theme => {
    const page = await gallery.show('overview/first', { theme })
    const needs = page.locator('[data-setup=needs]')
    await needs.getByText('https://claude.ai/install.sh').waitFor()
    const comeBackWith = (...found: string[]) =>
      page.evaluate(async found => {
        const setup = await window.quorl.getSetupStatus()
        const there = Object.fromEntries(found.map(name => [name, true]))
        window.fake.answer({ getSetupStatus: { ...setup, ...there } })
        window.dispatchEvent(new Event('focus'))
      }, found)
    await comeBackWith('developerTools', 'claudeOnPath')
    await needs.getByText('claude auth login').waitFor()
    expect(await needs.locator('dt').count()).toBe(1)
    await comeBackWith('claudeLoggedIn')
    await page.getByText('No sessions yet').waitFor()
    expect(await needs.count()).toBe(0)
  },
)

test('whose sessions run on another account needs no login of their own', async () => {
  const page = await gallery.show('overview/first')
  const needs = page.locator('[data-setup=needs]')
  await page.evaluate(async () => {
    const setup = await window.quorl.getSetupStatus()
    const there = { developerTools: true, claudeOnPath: true }
    window.fake.answer({ getSetupStatus: { ...setup, ...there } })
    window.dispatchEvent(new Event('focus'))
  })
  await needs.getByText('claude auth login').waitFor()
  const accounts = [makeAccount({ isDefault: false, ready: false }), makeAccount({ id: 'work' })]
  await page.evaluate(accounts => {
    window.fake.push('onAccounts', {
      accounts,
      defaultId: 'work',
      loggingIn: null,
      keysLeftOut: [],
    })
  }, accounts)
  await page.getByText('No sessions yet').waitFor()
  expect(await needs.count()).toBe(0)
})
