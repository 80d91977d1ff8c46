import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setLocale, t } from '../../shared/i18n'
import { thread } from '../concierge/test-road'
import { ledgersWritten } from '../stores/json-file'
import { testRun } from './test-run'

let run: ReturnType<typeof testRun>
beforeEach(() => {
  setLocale('en')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  run = testRun()
})
afterEach(async () => {
  expect(await run.close()).toBe(0)
  await ledgersWritten()
  vi.restoreAllMocks()
})

const report = () => run.to('boss', 'report').map(({ text }) => text)

/** The member has its pull request, and waits for what GitHub says of it. */
async function waiting(github: Partial<typeof run.hub> = {}) {
  await run.spawn()
  Object.assign(run.hub, { pr: 7, ...github })
  await run.turn()
}

test('an assignment is carried to one report', async () => {
  run.team.skills = { implement: '/tdd', fix: '/debug' }
  await waiting({ check: 'pending' })
  const [assignment, how] = run.to('m1')
  expect(assignment).toMatchObject({ role: 'assignment', text: 'Build it', from: 'boss' })
  expect(how?.text).toContain('Implement /tdd')
  expect(run.member.card).toMatchObject({ carrying: true, ci: { pr: 7, verdict: 'pending' } })
  run.hub.check = 'failure'
  await run.pass(1)
  expect(run.to('m1').at(-1)?.text).toContain('CI failed on PR #7 (test). Fix: /debug')
  expect([run.run, run.member.card.ci]).toEqual(['working', null])

  Object.assign(run.hub, { head: 2, check: 'success', threads: [thread()] })
  await run.turn()
  await run.pass(1)
  expect(run.to('m1').at(-1)?.text).toContain('[T1] a.ts:1 (ann): Why?')
  Object.assign(run.hub, { head: 3, threads: [] })
  await run.turn('All **done**')
  await run.pass(1)
  expect(report()).toEqual([
    [
      "The member's last reply:",
      'All **done**',
      '',
      t.prompt.team.run.report.end({ kind: 'green', pr: 7 }),
      t.aiReview.report.cycle(1, 0, 0),
      t.aiReview.report.cycle(2, 0, 0),
      t.aiReview.report.cycle(3, 0, 0),
      t.aiReview.report.passed(3),
      'No screenshots',
    ].join('\n'),
  ])
  expect(run.watched).toEqual([[7, 'main', 'MERGEABLE']])
  expect(run.team.entry).toMatchObject({ opened: true, pr: 7, ciFixes: 1, end: 'green' })
  expect(run.member.card).toMatchObject({ carrying: false, reviewing: false, ci: null })
  expect([run.run, run.taken]).toEqual([null, [true, true, true]])
})
