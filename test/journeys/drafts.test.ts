import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey, until } from './kit'
import { sessionsOn } from './sessions-on'

const LONG = 'Says yes\n**Main**\n```\nA. B. C. D. E.\n```\n**Alternative**\n```\nSure.\n```'

journey('a reply is written in the person’s name, and by their own note', async kit => {
  const { repo } = kit.clone()
  kit.standIns.claude({
    sideRuns: [{ if: { text: 'You write drafts' }, times: 1, text: LONG }],
    turns: [
      {
        if: { text: 'emoji' },
        steps: [{ run: "printf 'Never use emoji' | vantrel style set" }, { say: 'Noted' }],
      },
    ],
  })
  const app = await kit.start()
  const page = await kit.attach(app)
  const { launch, tell, eventsOf } = sessionsOn(page)
  const id = await launch(repo)
  const calls = () => page.locator('[data-frame-notification]').count()
  const prompts = () =>
    kit.standIns
      .recorded('claude', 'stdin')
      .filter(({ line }) => line.startsWith('You write drafts'))
      .map(({ line }) => line)

  await tell(id, 'Write them, they ask "Can you come on Tuesday?": Yes, at nine')
  const said = (await eventsOf(id)).flatMap(event =>
    event.kind === 'assistant_text' ? event.text : [],
  )
  expect(said.at(-1)).toBe(
    'Answers “Can you come on Tuesday?”\n\n**Main**\n```\nYes, at nine\n```\n\n**Alternative**\n```\nSure. Yes, at nine\n```',
  )
  await until(async () => (await calls()) === 1)

  const openNote = async () => {
    await page.click('[data-setup="open"]')
    await page.click('[data-app-settings-tab="style"]')
    return page.locator('[data-reply-style]')
  }
  await tell(id, 'Keep that in the style note: no emoji')
  const note = await openNote()
  await note.getByText('Never use emoji').waitFor()
  expect(await note.getAttribute('data-reply-style')).toBe('custom')
  const path = note.locator('[data-reply-style-path]')
  expect(await path.evaluate(line => getComputedStyle(line).whiteSpace)).toBe('nowrap')
  await kit.shot(page, 'note')
  await page.keyboard.press('Escape')
  await tell(id, 'Write them: Done')
  const file = join(app.stateDir, 'reply-style.md')
  expect(existsSync(file)).toBe(true)
  rmSync(file)
  await openNote()
  await page.locator('[data-reply-style="builtin"]').waitFor()
  await page.keyboard.press('Escape')
  await tell(id, 'Write them: Bye')
  // The first one was written twice, and only the next one knew the person's own note.
  expect(prompts().map(line => line.includes('Never use emoji'))).toEqual([
    false,
    false,
    true,
    false,
  ])

  await page.locator('.card').click()
  await page.getByText('Sure. Yes, at nine').first().waitFor()
  await kit.shot(page, 'drafts')
})
