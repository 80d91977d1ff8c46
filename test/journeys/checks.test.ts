import { basename } from 'node:path'
import { expect } from 'vitest'
import { journey } from './kit'
import { sessionsOn } from './sessions-on'

interface Hub {
  repositories: Record<string, { pullRequests?: object[] }>
}

journey(
  'checks are watched for the person, and sessions that get in each other’s way',
  async kit => {
    const { repo, origin, folder } = kit.clone()
    const name = `${basename(folder)}/origin`
    const ci = [{ name: 'test', conclusion: ['FAILURE', 'SUCCESS'], after: 8000 }]
    kit.standIns.github({ repositories: { [name]: { git: origin, ci } } })
    const turn = (text: string, ...steps: object[]) => ({ if: { text }, steps })
    const greet = (text: string) => ({ write: { file: 'a.txt', text } })
    kit.standIns.claude({
      turns: [
        turn(
          'pull request',
          greet('Welcome\n'),
          { run: "git commit -qam 'Greet the guests' && git push -q -u origin HEAD" },
          { run: "gh pr create --title 'Greet the guests' --body ''" },
          { wait: 8500 },
          { say: 'The pull request is open.' },
        ),
        turn('CI failed', { run: 'git commit -q --allow-empty -m Mend && git push -q' }),
        turn('goodbye', greet('Goodbye\n'), { run: "git commit -qam 'Say goodbye'" }),
        turn('back', { run: 'git reset -q --hard HEAD~1' }),
      ],
    })
    const page = await kit.attach(await kit.start())
    const { launch, tell, card } = sessionsOn(page)
    const id = await launch(repo)
    // Strangers' branches may be called like the session's.
    const headRefName = `vantrel/${(await card(id))!.name}`
    const checks = [{ name: 'strange', status: 'COMPLETED', conclusion: 'FAILURE' }]
    const stranger = { headRefName, isCrossRepository: true, headRefOid: 'f'.repeat(40), checks }
    kit.standIns.changeHub<Hub>(({ repositories }) => {
      repositories[name]!.pullRequests = [{ number: 2, ...stranger }]
    })
    await tell(id, 'Greet the guests, as a pull request')
    const shown = page.locator(`[data-session-id="${id}"]`)
    await shown.getByText('CI failed on PR #3 (test)').waitFor()
    await kit.shot(page, 'red')
    kit.standIns.changeHub<Hub>(({ repositories }) => {
      repositories[name]!.pullRequests!.push({ number: 4, ...stranger })
    })
    await shown.locator('[data-ci="fix"]').click()
    await shown.getByText('Waiting for PR checks').waitFor()

    const other = await launch(repo)
    await tell(other, 'Say goodbye')
    const clash = page.locator('[data-card-overlap="conflict"]')
    await expect.poll(() => clash.count()).toBe(2)
    await kit.shot(page, 'waiting, and in conflict')
    await tell(other, 'Take it back')
    await expect.poll(() => clash.count()).toBe(0)

    const told = page.locator('[data-frame-notification]', { hasText: 'CI passed on PR #3' })
    await told.waitFor()
    await kit.shot(page, 'green')
    expect((await card(id))?.ci).toBeNull()
  },
)
