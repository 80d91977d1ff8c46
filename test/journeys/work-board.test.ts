import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, vi } from 'vitest'
import { en as t } from '../../src/shared/i18n/en'
import type { WorkColumn } from '../../src/shared/team/work-board'
import { journey, until } from './kit'
import { onGithub } from './on-github'
import { sessionsOn } from './sessions-on'

const QUESTION = 'Shall it open on Sundays?'
const READER = 'current work status'
/** Checks are read every half minute. */
const PATIENCE = { timeout: 200_000, interval: 100 }

journey('the work board tells whose move it is, and leads there', async kit => {
  const place = kit.clone()
  const github = onGithub(kit, place, ['SUCCESS'])
  const go = join(kit.standIns.folder, 'go')
  const members = [
    { if: { text: 'Compare the prices' }, steps: [{ say: 'They are alike.' }] },
    { if: { text: 'Paint the sign' }, steps: [{ until: go }] },
  ]
  const menu = "$(vantrel sessions | awk '/menu/ { print $1; exit }')"
  const run = (command: string) => ({ run: `vantrel ${command}` })
  const first = {
    if: { text: 'Open the shop' },
    times: 1,
    steps: [
      run("spawn menu 'Write the menu'"),
      run("spawn sign 'Paint the sign'"),
      run("spawn prices 'Compare the prices'"),
      run(`spawn footer --after ${menu} 'Write the footer'`),
      run("memo add 'Ask for a discount' --with Ann --due Friday"),
      { say: `Three members have it. ${QUESTION}` },
    ],
  }
  kit.standIns.claude({ turns: [first, ...members] })
  const app = await kit.start()
  const before = sessionsOn(await kit.attach(app))
  await before.quorl.setNextUi(true)
  const team = await before.quorl.launchTeam(place.repo, { title: 'Shop' })
  if (!team.ok) throw new Error(team.reason)
  await before.reaches(team.sessionId, 'waiting_input')
  await before.quorl.send(team.sessionId, 'Open the shop')

  const page = await kit.attach(app)
  const { card, quorl } = sessionsOn(page)
  const titles = async (name: WorkColumn) =>
    (await card(team.sessionId))?.workBoard?.board.columns[name].map(({ title }) => title).sort()
  const shows = (name: WorkColumn, ...expected: string[]) =>
    vi.waitFor(async () => expect(await titles(name)).toEqual(expected.sort()), PATIENCE)
  // Read by itself, once its turns are over.
  await shows('turn', 'menu', QUESTION)
  await shows('waiting', 'Ask for a discount', 'footer')
  await shows('progress', 'sign')
  await shows('done', 'prices')

  const open = async () => {
    await page.keyboard.press('Meta+b')
    await page.locator('[data-work-board="drawer"]').waitFor()
  }
  const press = async (title: string) => {
    await page.locator('.work', { hasText: title }).first().focus()
    await page.keyboard.press('Enter')
    await page.locator('[data-work-board="drawer"]').waitFor({ state: 'detached' })
  }
  await page.keyboard.press('Meta+2')
  await page.locator(`[data-row="team"]`).click()
  await open()
  await page.getByText('Updated').waitFor()
  await kit.shot(page, 'board')
  await press(QUESTION)
  await page.locator('[data-chat-search]').getByText('1/1').waitFor()
  await open()
  await press('menu')
  await page.locator('[data-github="drawer"]').getByText('Write the menu').first().waitFor()
  await page.keyboard.press('Escape')

  const status = page.locator('[data-work-board="status"]')
  kit.standIns.claude({ turns: members, sideRuns: [{ if: { text: READER }, error: 'Busy' }] })
  kit.standIns.changeHub((hub: { failures?: object[] }) => {
    hub.failures = [{ if: { args: ['pr'] }, stderr: 'no route to github.com', exit: 1 }]
  })
  await open()
  await page.getByText("Couldn't read the PR stages").waitFor()
  await page.click('[data-work-board="read"]')
  await status.getByText('Could not read at').waitFor()
  await kit.shot(page, 'failed')
  await shows('turn', 'menu', QUESTION)
  kit.standIns.claude({ turns: members })
  kit.standIns.changeHub((hub: { failures?: object[] }) => {
    hub.failures = []
  })
  await page.getByRole('button', { name: t.workBoard.retry }).click()
  await status.getByText('Updated').waitFor()
  expect(await page.getByText("Couldn't read the PR stages").count()).toBe(0)
  await press('sign')
  await page.getByRole('heading', { name: 'sign' }).waitFor()

  const painter = (await quorl.listSessions()).find(({ title }) => title === 'sign')
  await quorl.remove(painter!.sessionId)
  await shows('progress')
  await shows('turn', 'menu', QUESTION)

  // The person has merged it on GitHub, and looks at once.
  github.change(prs => {
    for (const pr of prs) pr.state = 'MERGED'
  })
  await quorl.workBoardOpened(team.sessionId)
  await shows('done', 'menu', 'prices')

  await app.quit()
  const next = sessionsOn(await kit.attach(await kit.start({ stateDir: app.stateDir })))
  const later = await until(async () => {
    const view = (await next.card(team.sessionId))?.workBoard
    return view?.at ? view : null
  })
  expect(later.board.columns.waiting.map(({ title }) => title)).toContain('Ask for a discount')
})

journey('the work board knows who was stopped, and who goes on after a crash', async kit => {
  const place = kit.clone()
  const ci = [{ name: 'test', conclusion: 'SUCCESS', after: 3_600_000 }]
  kit.standIns.github({ repositories: { [place.githubName]: { git: place.origin, ci } } })
  const go = join(kit.standIns.folder, 'go')
  const spawn = (words: string) => ({ run: `vantrel spawn ${words}` })
  const steps = [spawn("menu 'Write the menu'"), spawn("sign 'Paint the sign'"), { say: 'Both.' }]
  kit.standIns.claude({
    turns: [
      { if: { text: 'Open the shop' }, times: 1, steps },
      { if: { text: 'Paint the sign' }, steps: [{ say: 'I begin.' }, { hang: true }] },
      { if: { text: 'Go on with it' }, steps: [{ say: 'I go on.' }, { until: go }] },
    ],
  })
  const app = await kit.start()
  const first = sessionsOn(await kit.attach(app))
  const team = await first.quorl.launchTeam(place.repo, { title: 'Shop' })
  if (!team.ok) throw new Error(team.reason)
  await first.reaches(team.sessionId, 'waiting_input')
  await first.quorl.send(team.sessionId, 'Open the shop')
  const shows = ({ card }: typeof first, expected: Partial<Record<WorkColumn, string[]>>) =>
    vi.waitFor(async () => {
      const columns = (await card(team.sessionId))?.workBoard?.board.columns
      const cards = Object.entries(columns ?? {}).map(([name, all]) => [
        name,
        all.map(({ title, state }) => `${title} ${state}`).sort(),
      ])
      expect(Object.fromEntries(cards)).toMatchObject(expected)
    }, PATIENCE)
  await shows(first, { review: ['menu ci'], progress: ['sign working'] })
  const members = await first.quorl.listSessions()
  const idOf = (name: string) => members.find(({ title }) => title === name)!.sessionId
  // Before its first words, it might not have its assignment yet.
  await until(async () =>
    (await first.eventsOf(idOf('sign'))).some(({ kind }) => kind === 'assistant_text'),
  )
  await first.quorl.interrupt(idOf('menu'))
  await shows(first, { turn: ['menu stopped'], review: [], progress: ['sign working'] })
  // Who was stopped is written a moment later.
  const list = join(app.stateDir, 'sessions.json')
  await until(async () => readFileSync(list, 'utf8').includes('"stopped"'))
  await app.kill()

  const next = sessionsOn(await kit.attach(await kit.start({ stateDir: app.stateDir })))
  await shows(next, { turn: ['menu stopped', 'sign stopped'], progress: [] })
  const sign = idOf('sign')
  expect(await next.quorl.resumeStopped('Go on with it', [sign])).toEqual({
    sent: [sign],
    failed: [],
  })
  await shows(next, { turn: ['menu stopped'], progress: ['sign working'] })
  writeFileSync(go, '')
  await shows(next, { turn: ['menu stopped'], progress: [], done: ['sign noPr'] })
})
