import { expect } from 'vitest'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

journey(
  'the next session runs on an account that was added, and the chosen theme stays',
  async kit => {
    const { repo } = kit.clone()
    kit.standIns.claude({ login: { after: 3000 } })
    const app = await kit.start()
    const page = await kit.attach(app)
    const { quorl, launch, card } = sessionsOn(page)

    await page.click('[data-account="button"]')
    await page.click('[data-accounts-add="login"]')
    await page.locator('[data-accounts-approve][href^="https://"]').waitFor()
    await kit.shot(page, 'approve')
    // Approved in the browser: the list is back by itself, with who it is.
    const added = page.locator('[data-account-row]').nth(1)
    await added.getByText('Log in again').waitFor()
    await added.getByText('Make default').click()
    await added.getByText('Default', { exact: true }).waitFor()
    await kit.shot(page, 'default')
    const { defaultId } = await quorl.getAccounts()
    const id = await launch(repo)
    expect((await card(id))?.accountId).toBe(defaultId)
    const { env } = await until(() =>
      kit.standIns.recorded('claude').find(({ args }) => args.includes('--permission-prompt-tool')),
    )
    expect(env.CLAUDE_CONFIG_DIR).toContain(defaultId)

    await page.click('[data-app-settings-tab="appearance"]')
    await page.click('[data-appearance-theme="classic"]')
    await until(async () => (await quorl.getTheme()) === 'classic')
    expect(await app.quit()).toBe(0)
    const next = await kit.attach(await kit.start())
    await next.locator(':root[data-theme="classic"]').waitFor()
  },
)
