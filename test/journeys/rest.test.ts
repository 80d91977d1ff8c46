import { expect } from 'vitest'
import { isAlive } from '../wait'
import { journey, until } from './kit'
import { sendFrom, sessionsOn } from './sessions-on'

const FAST = new URL('./fast-minutes.mjs', import.meta.url).href

journey('a session that has rested for an hour looks and answers as before', async kit => {
  const { repo } = kit.clone()
  kit.standIns.claude({ turns: [{ steps: [{ say: 'The tea is ready.' }] }] })
  const page = await kit.attach(await kit.start({ env: { NODE_OPTIONS: `--import ${FAST}` } }))
  const { quorl, launch, tell, called, eventsOf, card } = sessionsOn(page)
  await quorl.setRemoteControl(repo, false)
  const [id, other] = [await launch(repo), await launch(repo)]
  await tell(other, 'Make coffee')
  await tell(id, 'Make tea')
  for (const one of [id, other]) await called(one)
  await page.locator(`[data-session-id="${id}"]`).click()
  await page.getByText('The tea is ready.').first().waitFor()
  await page.getByText('Make coffee').waitFor({ state: 'detached' })
  // What told of the answers goes a moment after.
  await until(async () => (await page.locator('[data-frame-notification]').count()) === 0)
  await until(async () => (await card(id))?.unseenTurns === 0)
  await kit.shot(page, 'before')
  const seen = async () => [await page.locator('body').innerText(), await eventsOf(id)]
  const before = await seen()
  const sessions = () =>
    kit.standIns.recorded('claude').filter(({ args }) => args.includes('--permission-prompt-tool'))
  await until(() => !sessions().some(({ pid }) => isAlive(pid)))
  await kit.shot(page, 'rested')
  expect(await seen()).toEqual(before)

  const box = page.locator('[data-composer] textarea')
  await box.fill('Another cup')
  await sendFrom(box)
  await until(async () => (await eventsOf(id)).filter(({ kind }) => kind === 'result').length === 2)
  await kit.shot(page, 'answered')
  const kinds = (await eventsOf(id)).map(({ kind }) => kind)
  expect(kinds.filter(kind => kind === 'notice')).toEqual([])
  expect(sessions()).toHaveLength(3)
  expect(sessions()[2]?.args).toContain('--resume')
})
