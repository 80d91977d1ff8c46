import { expect } from 'vitest'
import { commit, git } from '../../src/main/git/test-repo'
import { en as t } from '../../src/shared/i18n/en'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

interface Hub {
  repositories: Record<string, { pullRequests: Record<string, unknown>[]; issues: unknown[] }>
}

journey('a request is carried over an agreed spec to a merged pull request', async kit => {
  const { repo, origin, folder } = kit.clone()
  const { standIns: its } = kit
  const name = origin
    .split('/')
    .slice(-2)
    .join('/')
    .replace(/\.git$/, '')
  const ci = [{ name: 'test', conclusion: ['FAILURE', 'SUCCESS'] }]
  its.github({ repositories: { [name]: { git: origin, ci } } })
  const page = await kit.attach(await kit.start())
  const { quorl, card, eventsOf } = sessionsOn(page)
  await quorl.setMergeBy(repo, 'host')
  const launched = await quorl.launch(repo, { concierge: true })
  if (!launched.ok) throw new Error(launched.reason)
  const id = launched.sessionId
  // Still while it starts.
  await quorl.sendConcierge(id, 'Show the opening hours')
  await page.locator(`[data-session-id="${id}"]`).click()
  const said = (text: string) => page.getByText(text).first().waitFor()
  await said('shall every guest see it?')
  await kit.shot(page, 'question')

  // Before the pull request is there, somebody changes the same lines.
  await quorl.sendConcierge(id, 'Every guest')
  await said(t.autopilot.notice.merged(2)).catch(async error => {
    console.error(JSON.stringify(await eventsOf(id), null, 1).slice(-6000), its.hub())
    throw error
  })
  await kit.shot(page, 'merged')
  const hub = its.hub() as Hub
  expect(hub.repositories[name]).toMatchObject({
    issues: [{ number: 1 }],
    pullRequests: [{ number: 2, state: 'MERGED', closes: [1] }],
  })
  expect(git(origin, 'branch', '--list', 'vantrel/*')).toBe('')
  expect((await card(id))?.autopilot).toBeNull()
  void [commit, folder, until]
})
