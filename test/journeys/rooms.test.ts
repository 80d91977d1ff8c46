import { expect } from 'vitest'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

journey('the new layout is tried in black, left, and tried again', async kit => {
  const { repo } = kit.clone()
  const page = await kit.attach(await kit.start())
  const { quorl, launch } = sessionsOn(page)
  const id = await launch(repo)
  await page.click(`[data-session-id="${id}"]`)
  const box = page.locator('[data-composer] textarea')
  await box.fill('Half a sentence')
  const painted = (theme: string) => page.locator(`:root[data-theme="${theme}"]`).waitFor()
  const turn = async () => {
    await page.click('[data-setup="open"]')
    await page.click('[data-app-settings-tab="appearance"]')
    await page.click('[data-appearance="next-ui"]')
  }

  await page.keyboard.press('Meta+[')
  await painted('vantrel')
  await turn()
  await painted('paper')
  await page.click('[data-setup="open"]')
  await page.click('[data-app-settings-tab="appearance"]')
  await page.click('[data-appearance-theme="black"]')
  await painted('black')
  await until(async () => (await quorl.getTheme()) === 'black')
  await page.click('[data-settings="close"]')
  await turn()
  await painted('vantrel')
  await turn()
  await painted('black')
  await kit.shot(page, 'black')

  // The window has loaded itself anew three times.
  await page.click(`[data-session-id="${id}"]`)
  await expect.poll(() => box.inputValue()).toBe('Half a sentence')
})

journey('a day in the new layout, by keyboard alone', async kit => {
  const { repo } = kit.clone()
  const first = await kit.start()
  const before = sessionsOn(await kit.attach(first))
  await before.quorl.setNextUi(true)
  for (const name of ['Cups', 'Milk', 'Tea']) {
    const id = await before.launch(repo)
    await before.tell(id, `Write about ${name}`)
    await before.quorl.setTitle(id, name)
    await before.quorl.markSeen(id)
  }
  await first.quit()

  // After the night all of them rest.
  const page = await kit.attach(await kit.start({ stateDir: first.stateDir }))
  const { quorl, card, reaches } = sessionsOn(page)
  const { keyboard } = page
  const row = (id: string) => page.locator(`[data-row][data-session-id="${id}"]`)
  await page.locator('[data-row="session"]').nth(2).waitFor()
  const cards = await quorl.listSessions()
  const [top, middle, last] = cards.map(({ sessionId }) => sessionId) as [string, string, string]
  const reads = async (id: string) => {
    const title = cards.find(({ sessionId }) => sessionId === id)?.title
    await page.getByText(`Write about ${title}`).first().waitFor()
  }
  await kit.shot(page, 'morning')

  await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  await reads(top)
  await reaches(top, 'waiting_input')
  // Held down, the key leaves a slow machine time enough.
  await keyboard.down('ArrowDown')
  await keyboard.press('ArrowDown')
  await reads(last)
  await reaches(last, 'waiting_input')
  expect((await card(middle))?.state).toBe('dormant')
  await kit.shot(page, 'passed')

  const handsOn = (id: string) =>
    expect.poll(() => row(id).evaluate(at => at === document.activeElement)).toBe(true)
  await keyboard.press('Meta+[')
  await handsOn(last)

  await keyboard.press('Meta+n')
  await page.locator('[data-modal="repo-picker"]').waitFor()
  await keyboard.type(repo)
  await keyboard.press('Enter')
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await keyboard.type('Sugar')
  await keyboard.press('Meta+Enter')
  const sugar = await until(async () =>
    (await quorl.listSessions()).find(({ title }) => title === 'Sugar'),
  )
  await reaches(sugar.sessionId, 'waiting_input')
  await page.locator('[data-modal]').waitFor({ state: 'detached' })

  // The one that was just started waits for its first word. Those that were only read keep their places.
  await handsOn(sugar.sessionId)
  for (const id of [top, middle, last]) {
    await keyboard.press('ArrowDown')
    await handsOn(id)
  }
  await keyboard.press('Tab')
  await keyboard.press('Enter')
  await page.locator('[data-remove="run"]:not([aria-disabled])').waitFor()
  await kit.shot(page, 'remove')
  await keyboard.press('Tab')
  await keyboard.press('Enter')
  await until(async () => (await quorl.listSessions()).length === 3)
  expect((await quorl.listTrash()).items).toMatchObject([{ sessionId: last }])
})
