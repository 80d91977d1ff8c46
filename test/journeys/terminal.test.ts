import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { journey } from './kit'
import { sessionsOn } from './sessions-on'

/** Takes the whole screen and asks the terminal who it is, as editors do. */
const FULL_SCREEN = `
const { stdin, stdout } = process
stdin.setRawMode(true)
stdout.write('\\x1b[?1049h\\x1b[2J\\x1b[H\\x1b[c\\x1b[6nThe whole screen')
stdin.on('data', typed => {
  if (!String(typed).includes('q')) return
  stdout.write('\\x1b[?1049l')
  process.exit()
})
`

journey('a shell is found again as it was left', async kit => {
  const { repo } = kit.clone()
  const program = join(kit.standIns.home, 'full-screen.cjs')
  writeFileSync(program, FULL_SCREEN)
  writeFileSync(join(kit.standIns.home, '.profile'), "PS1='ready> '")
  const page = await kit.attach(await kit.start({ env: { SHELL: '/bin/sh' } }))
  const { launch, quorl } = sessionsOn(page)
  const [id, other] = [await launch(repo), await launch(repo)]
  await page.locator(`[data-session-id="${id}"]`).click()

  const screen = page.locator('[data-terminal="screen"] .xterm-rows')
  const shows = (text: string) => expect.poll(() => screen.innerText()).toContain(text)
  const enter = async (text: string) => {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  const away = async () => {
    await page.keyboard.press('Meta+1')
    await screen.waitFor({ state: 'detached' })
    await page.keyboard.press('Meta+5')
  }

  await page.keyboard.press('Meta+5')
  await shows('ready>')
  await enter('touch left-behind; echo $((40 + 2))')
  await shows('42')
  expect(await quorl.uncommittedFiles(id)).toBe(1)

  await enter(`${JSON.stringify(process.execPath)} ${program}`)
  await shows('The whole screen')
  await kit.shot(page, 'full screen')
  await away()
  await shows('The whole screen')
  await page.keyboard.press('q')
  await shows('42')
  await away()
  await shows('42')
  await enter('echo $((50 + 3))')
  await shows('53')
  // What the terminal answered to the program isn't typed into the shell.
  expect(await screen.innerText()).not.toMatch(/\[\?|;\d+[Rc]|not found/)
  await kit.shot(page, 'back')

  await enter('exit')
  await page.locator('[data-terminal="notice"]').getByText('exit 0').waitFor()
  await shows('53')
  await kit.shot(page, 'exited')
  await page.getByRole('button', { name: 'Open again' }).click()
  await expect.poll(() => screen.innerText()).toMatch(/^ready>\s*$/)
  await enter('echo $((60 + 4))')
  await shows('64')

  await quorl.send(other, 'Ask me')
  await page.locator('[data-frame-notification]').click()
  await page.locator('[data-question-option]').first().waitFor()
  expect(await page.locator('[data-tab="chat"]').getAttribute('aria-pressed')).toBe('true')
  await kit.shot(page, 'elsewhere')
})
