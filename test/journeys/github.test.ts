import { basename } from 'node:path'
import { expect } from 'vitest'
import { git } from '../../src/main/git/test-repo'
import { journey } from './kit'
import { sessionsOn } from './sessions-on'
import { PAGE, takePictures } from './understanding'

interface Hub {
  repositories: Record<string, { pullRequests: { threads?: object[] }[] }>
}

journey('a pull request is understood, finished and merged beside its conversation', async kit => {
  const { repo, origin, folder } = kit.clone()
  const name = `${basename(folder)}/origin`
  const ci = [{ name: 'test', conclusion: 'SUCCESS', after: 4000 }]
  kit.standIns.github({ repositories: { [name]: { git: origin, ci } } })
  const commit = (text: string) => [
    { write: { file: 'a.txt', text } },
    { run: `git commit -qam '${text.trim()}' && git push -q -u origin HEAD` },
  ]
  kit.standIns.claude({
    turns: [
      { if: { text: 'what is left' }, steps: [...commit('Welcome!\n'), { say: 'It is louder.' }] },
      {
        if: { text: 'as a pull request' },
        steps: [
          ...commit('Welcome\n'),
          ...takePictures('Greeting', 'before', 'after'),
          { run: "gh pr create --title 'Greet the guests' --body ''" },
          { say: `https://github.com/${name}/pull/1 is open.` },
        ],
      },
    ],
    sideRuns: [{ if: PAGE, steps: [{ pace: 1 }] }],
  })
  const page = await kit.attach(await kit.start())
  await page.clock.install()
  const { launch, tell } = sessionsOn(page)
  const id = await launch(repo)
  await tell(id, 'Greet the guests, as a pull request')
  const say = (isResolved: boolean) =>
    kit.standIns.changeHub<Hub>(({ repositories }) => {
      const comments = [{ id: 'c', author: 'kenji-m', body: 'Say it **louder**' }]
      repositories[name]!.pullRequests[0]!.threads = [
        { id: 't', path: 'a.txt', line: 1, isResolved, comments },
      ]
    })
  say(false)

  await page.locator(`[data-session-id="${id}"]`).click()
  const link = page.locator('a', { hasText: 'pull/1' })
  await link.press('Enter')
  const part = (handle: string) => page.locator(`[data-github="${handle}"]`)
  await page.locator('[data-github-todo="thread"]', { hasText: 'Say it louder' }).waitFor()
  await kit.shot(page, 'what is left')

  const tab = (name: string) => page.locator(`[data-github-tab="${name}"]`)
  await tab('understand').press('Enter')
  await page.getByText('Guests, on every page').waitFor()
  expect(await page.locator('[data-phase="now"]').textContent()).toBe('Writing')
  const question = page.locator('[data-ask="question"]')
  await question.fill('Can we take it back?')
  await question.press('ControlOrMeta+Enter')
  await page.locator('[data-ask-turn="done"]', { hasText: 'you can take it back' }).waitFor()
  const picture = page.locator('[data-shot-pair="Greeting"]')
  await picture.locator('[data-shot-side="before"]').press('Enter')
  await picture.locator('[data-shot="before"]').waitFor()
  await kit.shot(page, 'understood')
  await tab('todo').press('Enter')
  await part('hand-all').press('Enter')
  say(true)
  const composer = page.locator('.session-page textarea')
  await composer.press('ControlOrMeta+Enter')
  await page.getByText('It is louder.').first().waitFor()

  await link.press('Enter')
  const bar = (kind: string) => page.locator(`[data-github-bar="${kind}"]`)
  await bar('ci_running').waitFor()
  await expect
    .poll(
      async () => {
        await page.clock.fastForward(30_000)
        return bar('ready').count()
      },
      { interval: 1000 },
    )
    .toBe(1)
  await kit.shot(page, 'green')
  await part('merge').press('Enter')
  await page.locator('[data-github-method="rebase"]').press('Enter')
  await kit.shot(page, 'merge')
  // It waits for a last reading.
  await expect.poll(() => part('merge-confirm').isEnabled()).toBe(true)
  await part('merge-confirm').press('Enter')
  await bar('merged').waitFor()
  await kit.shot(page, 'merged')
  expect(git(origin, 'show', 'main:a.txt')).toBe('Welcome!')
})
