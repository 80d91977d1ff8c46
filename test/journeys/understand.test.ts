import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { isAlive } from '../wait'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'
import { PAGE, takePictures } from './understanding'

journey('a pull request is understood without its code, and without its session', async kit => {
  const { repo, origin, folder } = kit.clone()
  const { standIns: its } = kit
  const name = `${basename(folder)}/origin`
  its.github({ repositories: { [name]: { git: origin } } })
  its.claude({
    turns: [
      {
        if: { text: 'as a pull request' },
        steps: [
          { write: { file: 'a.txt', text: 'Open from 10 to 18\n' } },
          { run: "git commit -qam 'Say the hours' && git push -q -u origin HEAD" },
          { run: "gh pr create --title 'Say the hours' --body ''" },
          ...takePictures('Menu', 'before', 'after'),
          { say: 'It is open.' },
        ],
      },
      { if: { text: 'the till too' }, steps: takePictures('Till', 'before', 'before') },
      { if: { text: 'to read' }, steps: [{ say: 'Have a look at #1.' }] },
      { if: { text: 'on holidays' }, steps: [{ say: 'Let me think.' }, { hang: true }] },
    ],
    sideRuns: [{ if: PAGE, steps: [{ pace: 1 }] }],
  })
  const app = await kit.start()
  const page = await kit.attach(app)
  const { launch, tell, quorl, nextEnd } = sessionsOn(page)
  const maker = await launch(repo)
  const other = await launch(repo)
  await tell(maker, 'Say the hours, as a pull request')
  await tell(other, 'What is there to read?')
  const open = async (window: Page) => {
    await window.locator(`[data-session-id="${other}"]`).click()
    await window.locator('a', { hasText: '#1' }).press('Enter')
    await window.locator('[data-github-tab="understand"]').press('Enter')
  }
  await open(page)

  const part = (handle: string) => page.locator(`[data-understand="${handle}"]`)
  await part('behaviors').getByText('Guests, on every page').waitFor()
  expect(await page.locator('[data-phase="now"]').textContent()).toBe('Writing')
  await kit.shot(page, 'writing')
  await part('risks').getByText('Not revertible').waitFor()
  const menu = page.locator('[data-shot-pair="Menu"]')
  await menu.locator('[data-shot-diff="changed"]').waitFor()
  await menu.locator('[data-shot-side="before"]').press('Enter')
  await kit.shot(page, 'before')

  const box = page.locator('[data-ask="question"]')
  const ask = async (question: string) => {
    await box.fill(question)
    await box.press('ControlOrMeta+Enter')
  }
  const answered = page.locator('[data-ask-turn="done"]', { hasText: 'you can take it back' })
  await ask('Can we take it back?')
  await answered.waitFor()
  await kit.shot(page, 'answered')

  // It takes one more picture, and is gone.
  const end = await nextEnd(maker)
  await quorl.send(maker, 'Take the till too')
  await end()
  expect(await quorl.remove(maker)).toEqual({ removed: true })
  await ask('Also next month?')
  await expect.poll(() => answered.count()).toBe(2)
  await ask('What happens on holidays?')
  await page.getByText('Let me think.').first().waitFor()
  const copies = () =>
    readdirSync(join(its.home, '.claude/projects')).filter(place => /pr-ask/.test(place))
  const answerers = () =>
    its
      .recorded('claude')
      .filter(({ args, pid }) => args.includes('--fork-session') && isAlive(pid))
  expect([copies().length > 0, answerers().length]).toEqual([true, 1])
  expect(await app.quit()).toBe(0)
  await until(() => answerers().length === 0)
  expect(copies()).toEqual([])

  const pages = () => its.recorded('claude').filter(({ args }) => args.includes('--json-schema'))
  const before = pages().length
  const next = await kit.attach(await kit.start())
  await open(next)
  await next.locator('[data-understand="risks"]').getByText('Not revertible').waitFor()
  await next.locator('[data-shot-pair="Till"] [data-shot-diff="same"]').waitFor()
  await kit.shot(next, 'the next day')
  expect(pages()).toHaveLength(before)
})
