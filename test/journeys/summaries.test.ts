import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { en as t } from '../../src/shared/i18n/en'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

const LIMIT = "You've hit your session limit · resets 10:10pm"

journey('after each turn the card shows the steps toward the request', async kit => {
  const { repo, folder } = kit.clone()
  const { standIns: its } = kit
  const ready = join(folder, 'ready')
  const summary = { text: 'summarize the state' }
  its.claude({ sideRuns: [{ if: summary, times: 1, steps: [{ until: ready }] }] })
  const app = await kit.start()
  const page = await kit.attach(app)
  const { tell, launch, quorl, card } = sessionsOn(page)
  const id = await launch(repo)
  const shown = page.locator(`[data-session-id="${id}"]`)
  await tell(id, 'Write about tea')
  await shown.getByText(t.digest.formatting).waitFor()
  await kit.shot(page, 'formatting')
  writeFileSync(ready, '')
  await shown.getByText('✓ Make the change').waitFor()
  await shown.getByText('□ Open a pull request').waitFor()
  await shown.getByText(t.digest.formatting).waitFor({ state: 'detached' })
  await kit.shot(page, 'steps')

  // A spent limit fails the summaries of them all, and is told once.
  its.claude({ sideRuns: [{ if: summary, error: LIMIT }] })
  const ids = [id, ...(await Promise.all([1, 2, 3, 4].map(() => launch(repo))))]
  const told = t.digest.summaryFailed(`claude -p failed (1): ${LIMIT}`)
  // It goes by itself, perhaps before the last turn has ended.
  const toast = page.getByText(told).waitFor()
  await Promise.all([toast, ...ids.map(each => tell(each, 'Write about milk'))])
  const failed = async () =>
    (await quorl.listSessions()).filter(
      ({ statusLine }) => statusLine === t.digest.formattingFailed,
    )
  await kit.shot(page, 'limit')
  await until(async () => (await failed()).length === 5)
  expect(app.log().split(told)).toHaveLength(2)
  await shown.getByText('✓ Make the change').waitFor()

  // What a session says of its own end is never overwritten.
  its.claude({ sideRuns: [{ if: summary, steps: [{ until: join(folder, 'later') }] }] })
  await tell(id, 'Write about sugar')
  await until(async () => (await card(id))?.summarizing)
  await quorl.send(id, 'crash')
  await until(async () => (await card(id))?.state === 'exited')
  const line = (await card(id))?.statusLine
  writeFileSync(join(folder, 'later'), '')
  await until(async () => !(await card(id))?.summarizing)
  expect((await card(id))?.statusLine).toBe(line)
  expect(line).not.toBe(t.digest.formatting)
  await kit.shot(page, 'ended')
})
