import { expect } from 'vitest'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

journey('two stopped sessions are resumed from the foot while another one is open', async kit => {
  const { repo } = kit.clone()
  const page = await kit.attach(await kit.start())
  const { quorl, launch, tell, card, eventsOf } = sessionsOn(page)
  await quorl.setNextUi(true)
  const stopped = [await launch(repo), await launch(repo)]
  for (const id of stopped) await tell(id, 'Go on until there is a connection error')
  const open = await launch(repo)
  await tell(open, 'Write about Tea')
  await page.reload()

  await page.locator(`[data-row="session"][data-session-id="${open}"]`).click()
  await page.getByText('Write about Tea').first().waitFor()
  await page.locator('[data-stopped]').getByText('2 stopped by a connection error').waitFor()
  await kit.shot(page, 'stopped')
  await page.getByRole('button', { name: 'Resume all' }).click()
  await page.locator('[data-resume-target]').nth(1).waitFor()
  await kit.shot(page, 'resume')
  await page.keyboard.press('Meta+Enter')
  await page.locator('[data-modal]').waitFor({ state: 'detached' })
  await page.locator('[data-foot-notices]').waitFor({ state: 'detached' })
  for (const id of stopped) {
    await until(async () => (await card(id))?.state === 'waiting_input')
    expect(JSON.stringify(await eventsOf(id))).toContain('"Continue"')
  }
  expect(JSON.stringify(await eventsOf(open))).not.toContain('"Continue"')
  expect(await page.locator(`[data-session-inside="${open}"]`).count()).toBe(1)
})
