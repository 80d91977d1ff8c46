import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { program } from '../../src/main/driver/test-kit'
import { git } from '../../src/main/git/test-repo'
import { INSTALL_CLAUDE, LOG_IN_TO_GH } from '../../src/shared/shell/install'
import { journey } from './kit'
import { sessionsOn } from './sessions-on'

journey('from nothing but git to a first answer, the window says what comes next', async kit => {
  const { claude, github, folder, home, env } = kit.standIns
  claude({ auth: { loggedIn: false } })
  github({ accounts: [] })
  const installed = join(folder, 'installed')
  // What an installation adds to the start-up files counts only in shells that start after it.
  const SHELL = program(folder, `[ -e '${installed}' ] && PATH='${env.PATH}'\nexec /bin/sh -c "$2"`)
  const page = await kit.attach(await kit.start({ env: { PATH: '/usr/bin:/bin', SHELL } }))
  const { quorl, tell, eventsOf } = sessionsOn(page)
  const comeBack = () => page.evaluate(() => window.dispatchEvent(new Event('focus')))
  const dialog = page.locator('[data-modal=repo-picker]')

  const needs = page.locator('[data-setup=needs]')
  await needs.getByText(INSTALL_CLAUDE).waitFor()
  await page.keyboard.press('Meta+n')
  await dialog.getByText('Clone one there').waitFor()
  await page.keyboard.press('Escape')

  const repo = join(home, 'code', 'shop')
  git(home, 'clone', '--quiet', kit.clone().origin, repo)
  await page.keyboard.press('Meta+n')
  await dialog.getByText('Sessions run commands without asking').waitFor()
  await page.click('[data-picker-start]')
  await dialog.locator('.failure', { hasText: INSTALL_CLAUDE }).waitFor()
  expect(git(repo, 'branch', '--format=%(refname:short)')).toBe('main')
  await page.keyboard.press('Escape')

  writeFileSync(installed, '')
  await comeBack()
  await needs.getByText('claude auth login').waitFor()
  claude({})
  await comeBack()
  await page.getByText('No sessions yet').waitFor()

  await page.keyboard.press('Meta+n')
  await dialog.getByRole('button', { name: 'Repository' }).waitFor()
  await page.keyboard.press('Meta+Enter')
  await page.locator('.card').click()
  const id = (await quorl.listSessions())[0]!.sessionId
  await tell(id, 'Write about Tea')
  expect(JSON.stringify(await eventsOf(id))).toContain('Tea')

  await page.click('[data-concierge=switch]')
  await page.locator('[data-chat=notice]', { hasText: LOG_IN_TO_GH }).waitFor()
  await page.locator('[data-concierge=switch][aria-pressed=false]').waitFor()
})
