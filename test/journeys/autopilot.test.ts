import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { commit, git } from '../../src/main/git/test-repo'
import { en as t } from '../../src/shared/i18n/en'
import { journey, until } from './kit'
import { onGithub } from './on-github'
import { sessionsOn } from './sessions-on'

journey('a request is carried over an agreed spec to a merged pull request', async kit => {
  const place = kit.clone()
  const { repo, origin } = place
  const { prs, issues, change } = onGithub(kit, place, ['SUCCESS', 'FAILURE', 'SUCCESS'])
  const page = await kit.attach(await kit.start())
  const { quorl, card, eventsOf } = sessionsOn(page)
  const said = (text: string) => page.getByText(text).first().waitFor()
  const begin = async (words: string) => {
    const launched = await quorl.launch(repo, { concierge: true })
    if (!launched.ok) throw new Error(launched.reason)
    // The box is open while the session starts.
    await quorl.sendConcierge(launched.sessionId, words)
    return launched.sessionId
  }

  await quorl.setMergeBy(repo, 'host')
  const id = await begin('Show the opening hours')
  await page.locator(`[data-session-id="${id}"]`).click()
  await said('shall every guest see it?')
  await kit.shot(page, 'question')
  await page.locator('[data-concierge="switch"]').first().waitFor()
  // Somebody else's, under the same name.
  const branch = git(repo, 'branch', '--list', 'vantrel/*').replace(/^[+* ]+/, '')
  const stranger = { number: 50, headRefName: branch, isCrossRepository: true }
  change(all => all.push(stranger))
  // Meanwhile the base gets a file that the session is going to write.
  commit(repo, { 'notes/issue-51.md': 'Not yet\n' })
  git(repo, 'push', '--quiet', 'origin', 'main')

  await quorl.sendConcierge(id, 'Every guest')
  const own = await until(() => prs().find(({ number }) => number === 52))
  change(all => {
    const comments = [{ author: 'ann', body: 'Name the days too.' }]
    const pr = all.find(({ number }) => number === own.number)!
    pr.threads = [{ id: 'T1', path: 'notes/issue-51.md', line: 1, comments }]
  })
  await said(t.autopilot.notice.merged(52))
  // Folded on the page.
  const orders = (await eventsOf(id))
    .flatMap(event => (event.kind === 'user_echo' && event.via === 'host' ? event.text : []))
    .join('\n')
  expect(orders).toMatch(
    /conflicts with main[\s\S]*CI failed on PR #52 \(test\)[\s\S]*\[T1\] notes\/issue-51\.md:1 \(ann\): Name the days too\./,
  )
  await kit.shot(page, 'merged')
  expect(prs()).toMatchObject([stranger, { number: 52, state: 'MERGED', closes: [51] }])
  expect(issues()).toHaveLength(1)
  expect(git(origin, 'branch', '--list', 'vantrel/*')).toBe('')
  expect((await card(id))?.autopilot).toBeNull()

  await quorl.setMergeBy(repo, 'human')
  const other = await begin('Translate the menu')
  await until(async () => (await card(other))?.doneNote?.includes('I read what there is'))
  const thanked = join(kit.standIns.folder, 'thanked')
  const slowly = { if: { text: 'one-page **spec**' }, times: 1, steps: [{ until: thanked }] }
  kit.standIns.claude({ sideRuns: [slowly] })
  await quorl.sendConcierge(other, 'Into French')
  await until(async () => (await card(other))?.doneNote?.includes('The spec is settled'))
  // Its page takes minutes, and nobody who thanks wants another spec.
  await quorl.sendConcierge(other, 'Thanks!')
  await until(async () => (await card(other))?.doneNote?.includes('You are welcome'))
  writeFileSync(thanked, '')
  const handedOver = t.autopilot.notice.handedOver(54, t.autopilot.waits.yours)
  await said(handedOver)
  await page.keyboard.press('Escape')
  await kit.shot(page, 'handed over')
  expect(prs().at(-1)).toMatchObject({ number: 54, state: 'OPEN' })
  expect(await card(other)).toMatchObject({ autopilot: null, state: 'waiting_input' })
})
