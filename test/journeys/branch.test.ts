import { expect } from 'vitest'
import { journey } from './kit'
import { sendFrom, sessionsOn } from './sessions-on'

journey('a branch is asked while its session works', async kit => {
  const { repo } = kit.clone()
  const page = await kit.attach(await kit.start())
  const { launch, nextEnd, reaches } = sessionsOn(page)
  const id = await launch(repo)
  await page.locator(`[data-session-id="${id}"]`).click()
  const main = page.locator('.session-foot [data-composer] textarea')
  const drawer = page.locator('aside[data-sub="drawer"]')
  const say = async (text: string) => {
    const end = await nextEnd(id)
    await main.fill(text)
    await sendFrom(main)
    return end
  }
  await (await say('Write about tea'))()

  const interrupted = await say('Think long')
  await reaches(id, 'running')
  await page.click('[data-sub="open"]')
  await drawer.locator('textarea:focus').waitFor()
  await page.keyboard.type('Which teas are green?')
  await sendFrom(drawer.locator('textarea'))
  const reply = drawer.locator('[data-chat="assistant"]').first()
  await reply.waitFor()
  await page.setViewportSize({ width: 940, height: 700 })
  await kit.shot(page, 'asked')
  await reply.hover()
  await reply.locator('[data-sub="quote"]').click()
  expect(await main.inputValue()).toMatch(/^> \(From the sub-session\) .+\n\n$/s)

  // The session moves on, and with it goes what the branch knows.
  await page.locator('.session-foot [data-cancel]').click()
  await interrupted()
  await page.locator('.session-foot textarea:focus').waitFor()
  await page.keyboard.type('Write about this')
  const end = await nextEnd(id)
  await sendFrom(main)
  await end()
  await page.click('[data-sub="open"]')
  await drawer.locator('[data-sub="stale"] [data-sub="rebranch"]').click()
  await drawer.getByText('Branched off again from the latest state').waitFor()
  await reply.waitFor({ state: 'detached' })
  expect(await drawer.locator('[data-sub="stale"]').count()).toBe(0)
  await drawer.locator('textarea:focus').waitFor()

  await page.click('[data-sub="expand"]')
  await kit.shot(page, 'wide')
  await page.keyboard.press('Escape')
  await drawer.waitFor()
  await page.keyboard.press('Escape')
  await drawer.waitFor({ state: 'detached' })
})
