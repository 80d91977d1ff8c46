import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { git } from '../../src/main/git/test-repo'
import { inputMethod } from '../window/run/input-method'
import { journey, type Kit, until } from './kit'
import { sendFrom, sessionsOn } from './sessions-on'

async function openSession(kit: Kit, language: string) {
  const { repo } = kit.clone()
  const page = await kit.attach(await kit.start({ env: { LANG: language } }))
  const on = sessionsOn(page)
  const id = await on.launch(repo)
  await page.locator(`[data-session-id="${id}"]`).click()
  const box = page.locator('[data-composer] textarea')
  /** `end` waits for the end of the turn. */
  const send = async (text: string) => {
    const end = await on.nextEnd(id)
    await box.fill(text)
    await sendFrom(box)
    return { end }
  }
  return { ...on, repo, page, id, box, send, says: (text: string) => page.getByText(text).first() }
}

journey('a session is led from its page, from the first word to the trash', async kit => {
  const its = await openSession(kit, 'en_US.UTF-8')
  const { page, id, box, send, says, reaches, quorl } = its

  await (await send('Write about tea')).end()
  await says('What shall I do next?').waitFor()
  await kit.shot(page, 'told')

  const asked = await send('Ask me several answers')
  await page.locator('[data-question-option]').nth(1).waitFor()
  await kit.shot(page, 'asked')
  for (const nth of [0, 1]) await page.locator('[data-question-option]').nth(nth).click()
  await page.getByRole('button', { name: 'Answer with this' }).click()
  await asked.end()

  await send('Think long')
  await reaches(id, 'running')
  await page.getByRole('button', { name: 'Interrupt' }).click()
  await reaches(id, 'waiting_input')

  await page.click('[data-pending="switch"]')
  for (const text of ['Write about milk', 'Write about sugar', 'Write about cups']) {
    await box.fill(text)
    await page.keyboard.press('Meta+Enter')
  }
  await page.locator('[data-pending="item"]').nth(2).waitFor()
  await kit.shot(page, 'held')
  await page.click('[data-pending="switch"]')
  // Its state says nothing yet: it still waits when the button was pressed.
  const written = await its.nextEnd(id)
  await page.click('[data-pending="confirm"]')
  await written()
  await says('3. Write about cups').waitFor()
  await reaches(id, 'waiting_input')
  expect(await page.locator('[data-pending="item"]').count()).toBe(0)

  await pastePicture(page)
  await page.locator('[data-composer] ~ * [data-attach="thumb"]').waitFor()
  await (await send('Look at this')).end()
  await page.locator('[data-pane="chat"] [data-attach="thumb"]').waitFor()

  await page.keyboard.press('Meta+f')
  await page.locator('[data-chat-search] input:focus').waitFor()
  await page.keyboard.type('sugar')
  await expect
    .poll(() => page.locator('[data-chat-search-count]').textContent())
    .toMatch(/^\d+\/\d+$/)
  await kit.shot(page, 'found')
  await page.keyboard.press('Escape')

  await box.click()
  await page.keyboard.type('!touch left-behind')
  await sendFrom(box)
  await until(() => quorl.uncommittedFiles(id))
  await page.keyboard.press('Meta+Backspace')
  await page.locator('[data-unkept="uncommitted"]').waitFor()
  await kit.shot(page, 'remove')
  await page.click('[data-remove="run"]')
  await until(async () => (await quorl.listSessions()).length === 0)
  expect(git(its.repo, 'worktree', 'list', '--porcelain').match(/^worktree /gm)).toHaveLength(1)
})

journey('the same road in Japanese, with composed text', async kit => {
  const its = await openSession(kit, 'ja_JP.UTF-8')
  const { page, id, box, says, reaches, eventsOf, card, quorl } = its
  const { compose, finish } = await inputMethod(page)
  /** The keys that end the composition reach the page too. */
  const write = async (text: string) => {
    await compose(text)
    await page.keyboard.press('Enter')
    await finish(text)
  }
  await box.focus()
  await write('お茶について書いて')
  await page.keyboard.press('Meta+Enter')
  await says('お茶について書いて').waitFor()
  await reaches(id, 'waiting_input')

  await write('！')
  await page.keyboard.type('echo こんにちは')
  await sendFrom(box)
  await until(async () => (await eventsOf(id)).some(event => event.kind === 'shell_done'))

  await write('質問して')
  await sendFrom(box)
  await page.locator('[data-question-option]').first().waitFor()
  await kit.shot(page, 'asked')
  await page.locator('[data-question-option]').first().click()
  await reaches(id, 'waiting_input')
  expect((await eventsOf(id)).filter(({ kind }) => kind === 'user_echo')).toHaveLength(2)

  await page.getByRole('heading').getByRole('button').click()
  await write('お茶の案内')
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'お茶の案内' }).waitFor()
  expect((await card(id))?.title).toBe('お茶の案内')

  await page.click('[data-pending="switch"]')
  await box.focus()
  for (const text of ['牛乳について書いて', '砂糖について書いて']) {
    await write(text)
    await page.keyboard.press('Meta+Enter')
  }
  await page.locator('[data-pending="item"]').nth(1).waitFor()
  await page.click('[data-pending="switch"]')
  await page.click('[data-pending="confirm"]')
  await page.locator('[data-modal]').waitFor({ state: 'detached' })
  await says('2. 砂糖について書いて').waitFor()

  await page.keyboard.press('Meta+f')
  await page.locator('[data-chat-search] input:focus').waitFor()
  await write('砂糖')
  await expect
    .poll(() => page.locator('[data-chat-search-count]').textContent())
    .toMatch(/^\d+\/\d+$/)
  await kit.shot(page, 'found')

  // In the words that are searched for, ⌘⌫ would mean these.
  await page.keyboard.press('Escape')
  await page.keyboard.press('Meta+Backspace')
  await page.click('[data-remove="run"]')
  await until(async () => (await quorl.listSessions()).length === 0)
})

/** A screenshot on the clipboard: it lies nowhere on disk. */
function pastePicture(page: Page): Promise<void> {
  return page.locator('[data-composer] textarea').evaluate(async element => {
    const canvas = new OffscreenCanvas(400, 300)
    canvas.getContext('2d')?.fillRect(0, 0, 200, 150)
    const clipboardData = new DataTransfer()
    const picture = await canvas.convertToBlob({ type: 'image/webp' })
    clipboardData.items.add(new File([picture], 'image', { type: picture.type }))
    element.dispatchEvent(
      new ClipboardEvent('paste', { bubbles: true, cancelable: true, clipboardData }),
    )
  })
}
