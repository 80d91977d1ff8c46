import { join } from 'node:path'
import { expect } from 'vitest'
import { makeSample } from '../../tools/sample/make-sample.mjs'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

journey('the sample opens on sessions in every state, and a new one works', async kit => {
  const env = makeSample(join(kit.standIns.folder, 'sample'))
  const app = await kit.start({ env, stateDir: env.VANTREL_HOME })
  const page = await kit.attach(app)
  const { quorl, launch, tell, card } = sessionsOn(page)
  // The sample waits two minutes for its sessions; on a busy machine some take longer.
  await expect
    .poll(async () => new Set((await quorl.listSessions()).map(({ state }) => state)))
    .toEqual(new Set(['running', 'waiting_permission', 'waiting_input', 'pending']))
  // Each state is there before all sessions are in theirs.
  const stopped = async () => (await quorl.listSessions()).filter(({ stopReason }) => stopReason)
  await expect.poll(stopped).toHaveLength(2)
  const cards = await quorl.listSessions()
  expect(cards.filter(({ groupName, teamRole }) => groupName && !teamRole)).toHaveLength(2)
  expect(cards.filter(({ teamRole }) => teamRole)).toHaveLength(4)
  await page.locator('[data-folder]').first().waitFor()
  expect(await page.locator('[data-frame-notification]').count()).toBe(0)
  await kit.shot(page, 'first look')
  const mails = cards.filter(({ mailSend }) => mailSend)
  expect(mails).toMatchObject([{ mailSend: 1 }])
  expect((await quorl.listTrash()).items).toHaveLength(2)
  for (const name of ['trash', 'worktime']) {
    await page.click(`[data-${name}="open"]`)
    await page.locator('[data-trash-last], [data-worktime-day]').first().waitFor()
    await kit.shot(page, name)
    await page.keyboard.press('Escape')
  }

  const teahouse = join(env.HOME, 'code/teahouse')
  expect((await quorl.repoInstructions(teahouse)).rules).toHaveLength(3)
  expect(await quorl.repoInstructionsHistory(teahouse)).toHaveLength(5)
  const id = await launch(teahouse)
  await tell(id, 'Write about tea')
  expect((await card(id))?.lastRespondedAt).not.toBeNull()
  // On a slow machine its checks are over by now.
  await until(async () =>
    (await quorl.listSessions()).some(
      ({ title, autopilot, specPhase }) =>
        title === 'What a guest pays' && (autopilot?.phase === 'ci' || specPhase === 'closed'),
    ),
  )
  await kit.shot(page, 'autopilot')
  expect(await app.quit()).toBe(0)
})
