import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect } from 'vitest'
import { journey, paste, until } from './kit'
import { sessionsOn } from './sessions-on'

const HOUR = 3_600_000

journey('a month of work hours is read and copied while two sessions work', async kit => {
  const { repo } = kit.clone()
  const file = join(kit.standIns.home, '.vantrel/worktime.jsonl')
  const now = new Date()
  const rows = [1, 2, 3].map(day => {
    const start = +new Date(now.getFullYear(), now.getMonth(), day, 9)
    const row = { sessionId: 'old', repo: 'acme/shop', start, end: start + HOUR, source: 'live' }
    return JSON.stringify({ id: `old-${day}`, ...row })
  })
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, `${rows.join('\n')}\n`)

  const app = await kit.start()
  const page = await kit.attach(app)
  const { quorl, launch, reaches, tell } = sessionsOn(page)
  const done = await launch(repo)
  const running = await launch(repo)
  await tell(done, 'Write about tea')
  await quorl.send(running, 'Think long')
  await reaches(running, 'running')

  await page.click('[data-worktime="open"]')
  await page.getByLabel('Owner').selectOption('acme')
  await page.getByText('Copy as table').click()
  await page.getByText('Copied').waitFor()
  const table = await paste(page)
  expect(table.split('\n')).toHaveLength(5)
  expect(table).toMatch(/\n\S+-02\t09:00\t10:00\t1:00\n/)
  await kit.shot(page, 'month')
  const workedOn = async () => (await quorl.listWorktime()).map(({ sessionId }) => sessionId)
  await until(async () => (await workedOn()).includes(done))

  expect(await app.quit()).toBe(0)
  const next = await kit.start()
  const kept = await sessionsOn(await kit.attach(next)).quorl.listWorktime()
  expect(new Set(kept.map(({ sessionId }) => sessionId))).toEqual(new Set(['old', done, running]))

  // As after a version that recorded nothing: only the transcripts of `claude` tell.
  expect(await next.quit()).toBe(0)
  rmSync(file)
  const calls = sessionsOn(await kit.attach(await kit.start())).quorl
  const found = await until(async () => {
    const spans = await calls.listWorktime()
    return spans.length > 0 && spans
  })
  expect(found).toContainEqual(expect.objectContaining({ sessionId: done, source: 'import' }))
})
