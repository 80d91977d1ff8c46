import { expect } from 'vitest'
import { en as t } from '../../src/shared/i18n/en'
import { journey, until } from './kit'
import { sendFrom, sessionsOn } from './sessions-on'

journey(
  'a manager whose conversation is full goes on in a new one, and finds the old one',
  async kit => {
    const { repo } = kit.clone()
    kit.standIns.claude({
      turns: [
        {
          if: { text: 'Add dark mode' },
          times: 1,
          steps: [
            { run: "vantrel memo add 'Ask Ann about the colours' --with Ann" },
            { context: 120_000 },
            { say: 'The secret word is kumquat.' },
          ],
        },
        {
          if: { text: 'This conversation grew long' },
          steps: [{ run: 'vantrel memo done 1 "on its way"' }, { say: 'Received the rebuild: M1' }],
        },
        {
          if: { text: 'Which word' },
          steps: [{ run: 'vantrel history search kumquat' }, { say: 'Kumquat.' }],
        },
      ],
    })
    const page = await kit.attach(await kit.start())
    const { quorl, card, eventsOf, tell } = sessionsOn(page)
    await page.getByRole('button', { name: t.overview.team.newTeam }).click()
    await page.keyboard.type(repo)
    await page.keyboard.press('Enter')
    await page.locator('[data-picker-start]').click()
    const box = page.locator('[data-composer] textarea')
    await box.fill('Add dark mode')
    await sendFrom(box)
    const { sessionId: id } = await until(async () => (await quorl.listSessions())[0])

    await page.getByText('Received the rebuild: M1').first().waitFor()
    const [opening] = (await eventsOf(id)).filter(event => event.kind === 'context_rebuilt')
    expect(opening?.text).toContain('[M1] Human instruction')
    expect(opening?.text).toContain('[M2]')
    expect(opening?.text).toContain('### Your reply\nThe secret word is kumquat.')
    await until(async () => (await card(id))?.memos?.map(({ no }) => no).join() === '2')
    expect((await card(id))?.unseenTurns).toBe(0)
    await kit.shot(page, 'rebuilt')
    await page.getByText('Rebuilt the conversation').click()
    await page.getByText(t.rebuild.prompt.recentHead.slice(3)).first().waitFor()
    await kit.shot(page, 'opening')

    await tell(id, 'Which word did you say?')
    const results = (await eventsOf(id)).flatMap(event =>
      event.kind === 'tool_result' ? event.content : [],
    )
    expect(results.at(-1)).toMatch(/ {2}\d+ {2}Your reply {2}The secret word is kumquat\./)
  },
)
