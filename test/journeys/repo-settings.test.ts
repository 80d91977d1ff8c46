import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { commit, git, write } from '../../src/main/git/test-repo'
import { isAlive } from '../wait'
import { journey, type Kit, until } from './kit'
import { sessionsOn } from './sessions-on'

const tab = (page: Page, name: string) => page.locator(`[data-repo-settings-tab="${name}"]`)
const github = (page: Page, part: string) => page.locator(`[data-repo-github="${part}"]`)

async function openWindow(kit: Kit) {
  const app = await kit.start()
  const page = await kit.attach(app)
  return { page, ...sessionsOn(page) }
}

journey('a repository gets its account and its setup, and the next session has both', async kit => {
  const { repo } = kit.clone()
  commit(repo, { '.gitignore': '.env\n/証明書/\n/made\n' })
  git(repo, 'push', '--quiet')
  write(repo, { '.env': 'KEY=1', '証明書/社内.pem': 'pem' })
  const { page, quorl, card, reaches, launch } = await openWindow(kit)
  const added = await quorl.addAccount({ kind: 'login' })
  if (!added.ok) throw new Error(added.reason)
  await quorl.setRepoAccount(repo, added.id)

  // The account can't run, so the dialog leads to the page where another one is chosen.
  const start = async () => {
    await page.keyboard.press('Meta+n')
    await page.getByRole('combobox').fill(repo)
    await page.keyboard.press('Enter')
    await page.locator('[data-picker-start]').click()
  }
  await start()
  await page.locator('[data-picker-settings]').click()
  await kit.shot(page, 'account')
  await page.locator('[data-account-choice="default"]').click()
  await until(async () => (await quorl.repoAccount(repo)).accountId === null)
  await page.keyboard.press('Escape')
  await start()
  const first = await until(async () => (await quorl.listSessions())[0]?.sessionId)
  await reaches(first, 'waiting_input')

  // A draft that nobody waits for any more leaves no process.
  kit.standIns.claude({ sideRuns: [{ steps: [{ hang: true }] }] })
  const drafts = () =>
    kit.standIns.recorded('claude').filter(({ args }) => args.includes('Read,Grep,Glob'))
  const openSetup = async () => {
    await page.locator('[data-setup="open"]').click()
    await page.locator('[data-settings-scope="repo"]').click()
    await page.locator('[data-repo-setup-draft="run"]').click()
  }
  await openSetup()
  const { pid } = await until(() => drafts()[0])
  await page.keyboard.press('Escape')
  await until(() => !isAlive(pid))

  const draft = { files: ['.env', 'a.txt', 'gone', '証明書/'], commands: ['touch made'] }
  kit.standIns.claude({ sideRuns: [{ text: JSON.stringify(draft) }] })
  // The first session says what it lacks, and leads there.
  await page.locator(`[data-session-id="${first}"]`).first().click()
  await page.getByText('Not in this worktree: .env, 証明書/').waitFor()
  await kit.shot(page, 'missing')
  await page.locator('[data-chat="notice"] button').click()
  await page.locator('[data-repo-setup-draft="run"]').click()
  await page.locator('[data-repo-setup-draft="note"]').first().waitFor()
  await kit.shot(page, 'draft')
  expect(await page.locator('[data-repo-setup-draft="note"]').allInnerTexts()).toEqual([
    expect.stringContaining('a.txt is tracked by git'),
    expect.stringContaining('gone is not in the main clone'),
  ])
  await page.locator('[data-repo-setup-row="commands"]').fill('echo edited > made')
  await page.locator('[data-repo-setup="save"]').click()
  await page.locator('[data-settings="drawer"]').waitFor({ state: 'detached' })

  const second = await launch(repo)
  await until(async () => (await card(second))?.settingUp === false)
  const worktrees = git(repo, 'worktree', 'list', '--porcelain').match(/(?<=^worktree ).*/gm)
  const [worktree = ''] = worktrees?.filter(path => existsSync(join(path, 'made'))) ?? []
  expect(readFileSync(join(worktree, 'made'), 'utf8')).toBe('edited\n')
  expect(readFileSync(join(worktree, '証明書/社内.pem'), 'utf8')).toBe('pem')
  expect(existsSync(join(worktree, '.env'))).toBe(true)
})

journey('a GitHub account is added while another page is looked at', async kit => {
  const { repo } = kit.clone()
  const go = join(kit.standIns.folder, 'go')
  const accounts = [{ user: 'worker', token: 'w', active: true }]
  const login = { user: 'second', code: 'ABCD-1234', until: go }
  kit.standIns.github({ accounts, login })
  const { page, quorl, launch } = await openWindow(kit)
  await launch(repo)
  await page.locator('[data-setup="open"]').click()
  await page.locator('[data-settings-scope="repo"]').click()
  await tab(page, 'github').click()

  // Called off, and begun again at once.
  await github(page, 'add').click()
  await github(page, 'code').getByText('ABCD-1234').waitFor()
  await github(page, 'cancel').click()
  await github(page, 'add').click()
  await github(page, 'code').waitFor()
  await kit.shot(page, 'code')
  await tab(page, 'browser').click()
  writeFileSync(go, '')
  await until(async () => (await quorl.repoGithub(repo)).user === 'second')
  await tab(page, 'github').click()
  await github(page, 'login-done').getByText('second').waitFor()
  const chosen = page.locator('[aria-checked="true"]')
  await until(async () => (await chosen.getAttribute('data-github-user')) === 'second')
  // Whoever was active stays so: other repositories run on it.
  await expect
    .poll(async () => (await quorl.repoGithub(repo)).accounts.find(({ active }) => active)?.user)
    .toBe('worker')

  kit.standIns.changeHub((hub: { login: object }) => {
    hub.login = { ...login, fail: 'The code has expired' }
  })
  await github(page, 'add').click()
  await github(page, 'login-error').getByText('The code has expired').waitFor()
})
