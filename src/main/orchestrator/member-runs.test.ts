import { basename } from 'node:path'
import { expect, test, vi } from 'vitest'
import { CI_INTERVAL_MS } from '../../shared/github/ci'
import { t } from '../../shared/i18n'
import type { LetterRole } from '../../shared/session/events'
import type { SessionRuntime } from '../session/runtime'
import { testWorld, until } from './test-world'

const findings = (...found: object[]) => JSON.stringify({ findings: found })
const bug = { body: 'Off by one', path: 'theme.txt', line: 1, severity: 'blocking' }
/** From one look at the checks to the next it takes no half minute here. */
function hurry() {
  const { setTimeout } = globalThis
  const faster = (then: () => void, ms?: number) =>
    setTimeout(then, ms === CI_INTERVAL_MS ? 300 : ms)
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(faster as typeof setTimeout)
}

test('a member’s pull request is checked, reviewed, mended and reported', async () => {
  hurry()
  const world = testWorld({
    turns: [
      {
        if: { text: 'Build the theme' },
        steps: [
          { run: 'echo dark > theme.txt && git add -A && git commit -qm Theme' },
          { run: 'git push -q origin HEAD && gh pr create --base main --title Theme --body Dark' },
          { say: 'The theme is there' },
        ],
      },
      { if: { text: '/Add a theme$/' }, steps: [{ say: 'Delegated' }] },
      { if: { text: 'Report from the member' }, steps: [{ say: 'Done' }] },
    ],
    sideRuns: [
      { times: 1, if: { text: '## Your lens: correctness' }, text: findings(bug) },
      { if: { text: 'Your lens' }, text: findings() },
      { times: 1, if: { text: 'You are the verifier' }, text: '{"keep":[{"id":1}]}' },
    ],
  })
  world.its.github({
    accounts: [{ user: 'worker', token: 'w', active: true }],
    repositories: {
      [`${basename(world.folder)}/origin`]: {
        ...{ git: world.origin, defaultBranch: 'main', pullRequests: [] },
        ci: [{ name: 'test', conclusion: ['FAILURE', 'SUCCESS', 'SUCCESS'], after: 100 }],
      },
    },
  })
  const { hub } = await world.open()
  const { teams } = hub.features
  const launched = await teams.launchTeam(world.repo, { title: 'Themes' })
  if (!launched.ok) throw new Error(launched.reason)
  const manager = hub.registry.get(launched.sessionId)!
  hub.sending.send(launched.sessionId, 'Add a theme')
  await until(() => manager.completedTurns > 0)
  const reply = await teams.team!.handle({
    ...{ verb: 'spawn', to: 'theme', q: 'Build the theme', body: '' },
    token: manager.teamEnv!.VANTREL_SESSION_TOKEN,
  })
  expect(reply.text).toContain('Started a member')
  const member = hub.registry.all().find(session => session !== manager)!

  const letters = async (to: SessionRuntime, role: LetterRole) =>
    (await to.replayEvents()).flatMap(({ event }) =>
      event.kind === 'team_message'
        ? event.letters.filter(letter => letter.role === role).map(({ text }) => text)
        : [],
    )
  await vi.waitFor(async () => expect(await letters(manager, 'report')).toHaveLength(1), {
    ...{ timeout: 120_000, interval: 200 },
  })
  const [report = ''] = await letters(manager, 'report')
  expect(report.split('\n')).toEqual([
    ...["The member's last reply:", 'I did as the review says.', ''],
    t.prompt.team.run.report.end({ kind: 'green', pr: 1 }),
    t.prompt.team.approvals([], []),
    t.aiReview.report.cycle(1, 1, 0),
    t.aiReview.report.cycle(2, 0, 0),
    t.aiReview.report.passed(2),
    expect.stringContaining('No screenshots'),
  ])
  const asked = await letters(member, 'host')
  expect(asked).toEqual([
    expect.stringContaining('Vantrel writes the report'),
    expect.stringContaining('CI failed on PR #1 (test)'),
    expect.stringContaining('theme.txt:1 (worker; from an independent reviewer'),
  ])
  // The contract reaches `claude` once, and the conversation never.
  const told = world.its.recorded('claude', 'stdin')
  expect(told.filter(({ line }) => line.includes('You are a member of the team'))).toHaveLength(1)
  await until(() => manager.card.state === 'waiting_input' && !manager.card.teamHold)
  expect(member.card).toMatchObject({ carrying: false, reviewing: false, ci: null })
  expect(hub.features.teams.ledgerRows(manager.record.groupId!)).toMatchObject([
    { state: 'reported', pr: 1, ci: t.prompt.team.ledger.ci.green(1) },
  ])
}, 180_000)
