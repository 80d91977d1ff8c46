import { expect } from 'vitest'
import { journey } from './kit'
import { sendFrom, sessionsOn } from './sessions-on'

const question = (text: string, ...labels: string[]) => ({
  question: text,
  header: '',
  options: labels.map(label => ({ label, description: '' })),
  multiSelect: false,
})

journey('in the new layout a session is read like a letter, and answered by digits', async kit => {
  const { repo } = kit.clone()
  const calls = Array.from({ length: 12 }, (_, i) => ({
    tool: { name: 'Read', input: { file_path: `/tea/${i}.md` }, output: `Cup ${i}` },
  }))
  kit.standIns.claude({
    turns: [
      {
        if: { text: 'tea' },
        steps: [
          ...calls,
          { permission: { tool: 'Bash', input: { command: 'boil water' } } },
          {
            ask: [
              question('Which tea?', 'Green', 'Black'),
              question('Which cup?', 'Small', 'Large'),
              question('When?', 'Now', 'Later'),
            ],
          },
          { say: 'The tea is ready' },
        ],
      },
    ],
  })
  const app = await kit.start()
  const first = await kit.attach(app)
  await sessionsOn(first).quorl.setNextUi(true)
  await first.context().close()
  const page = await kit.attach(app)
  const { launch, eventsOf, nextEnd } = sessionsOn(page)
  const id = await launch(repo)
  await page.locator(`[data-session-id="${id}"]`).first().click()
  const end = await nextEnd(id)
  const box = page.locator('[data-composer] textarea')
  await box.fill('Make tea')
  await sendFrom(box)

  await page.locator('[data-chat="question"]').waitFor()
  await page.getByText('Allowed').waitFor()
  // The caret is in the box, and stays there until the person moves it.
  await page.keyboard.press('Shift+Tab')
  await kit.shot(page, 'asked')
  for (const digit of ['2', '1', '2']) await page.keyboard.press(digit)
  await kit.shot(page, 'chosen')
  await page.keyboard.press('Enter')
  await end()
  const answers = (await eventsOf(id)).flatMap(event =>
    event.kind === 'permission_response' && event.answers ? [event.answers] : [],
  )
  expect(answers).toEqual([{ 'Which tea?': 'Black', 'Which cup?': 'Small', 'When?': 'Later' }])

  await page.getByText('Used tools 12 times').waitFor()
  await page.keyboard.press('Meta+f')
  await page.locator('[data-chat-search] input:focus').waitFor()
  await page.keyboard.type('Cup 7')
  await page.locator('pre', { hasText: 'Cup 7' }).waitFor()
  await kit.shot(page, 'found')
})
