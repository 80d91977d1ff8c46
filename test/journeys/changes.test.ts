import { basename } from 'node:path'
import { expect } from 'vitest'
import { journey } from './kit'
import { sessionsOn } from './sessions-on'

const TEXT = '# Prices\n\nThe cart shows prices **with tax**.\n'

journey('the work of a session is followed to its pull request', async kit => {
  const { repo, origin, folder } = kit.clone()
  const hub = { repositories: { [`${basename(folder)}/origin`]: { git: origin } } }
  kit.standIns.github(hub)
  const turn = (text: string, ...steps: object[]) => ({ if: { text }, steps })
  kit.standIns.claude({
    turns: [
      turn(
        'write',
        { write: { file: 'a.txt', text: 'two\n' } },
        { write: { file: 'docs/prices.md', text: TEXT } },
      ),
      turn('commit', { run: "git add -A && git commit -q -m 'Explain the prices'" }),
      turn('push', { run: 'git push -q -u origin HEAD' }),
      turn('pull request', { run: "gh pr create --title 'Prices with tax' --body ''" }),
    ],
  })
  const page = await kit.attach(await kit.start())
  const { launch, tell } = sessionsOn(page)
  const id = await launch(repo)
  await page.locator(`[data-session-id="${id}"]`).click()

  const shows = (name: string) => page.locator(`[data-diff="${name}"]`)
  /** What the track tells, the shown station last. */
  const told = async () => {
    const counts = await page.locator('[data-station] b').allTextContents()
    const shown = page.locator('[data-station][aria-selected="true"]')
    return [...counts, await shown.getAttribute('data-station')].join(' ')
  }
  /** When the tab is opened after an instruction. */
  const track = async (expected: string, instruction?: string) => {
    if (instruction) await tell(id, instruction)
    await page.keyboard.press('Meta+1')
    await page.keyboard.press('Meta+3')
    await expect.poll(told).toBe(expected)
  }

  await track('2 0 0 — local', 'Write it')
  await shows('file').getByText('prices.md').click()
  await shows('markdown').getByRole('heading', { name: 'Prices' }).waitFor()
  await kit.shot(page, 'read as text')
  await shows('view').click()
  await shows('line').getByText('The cart shows prices **with tax**.').waitFor()
  await kit.shot(page, 'read as diff')

  await track('0 1 1 — unpushed', 'Commit it')
  await shows('commit').getByText('Explain the prices').click()
  await shows('file').getByText('a.txt').click()
  await shows('line').getByText('two').waitFor()
  await kit.shot(page, 'committed')

  await track('0 1 0 — commits', 'Push it')
  await page.locator('[data-station="commits"]').focus()
  await page.keyboard.press('ArrowRight')
  await page.getByText('No unpushed commits').waitFor()
  await page.keyboard.press('ArrowRight')
  await page.getByText('No PRs').waitFor()

  kit.standIns.github({ ...hub, failures: [{ if: { args: ['list'] }, stderr: 'no such host' }] })
  await track('0 1 0 ? pr')
  await page.getByText('Could not check PRs').waitFor()
  await kit.shot(page, 'offline')

  kit.standIns.github(hub)
  // The tab stays open.
  await tell(id, 'Open the pull request')
  await expect.poll(told).toBe('0 1 0 #1 pr')
  await shows('pr').getByText('Prices with tax').waitFor()
  await kit.shot(page, 'pull request')
})
