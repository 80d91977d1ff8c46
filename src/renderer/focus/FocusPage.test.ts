import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../test/window/run/for-tests'
import { request, said } from '../../shared/session/test-events'

const gallery = openGallery()
const { calls, hold, settle, change, painted } = gallery
let page: Page

async function show(scene: string) {
  page = await gallery.show(`session/${scene}`)
  await page.waitForSelector('.session-page')
}
const dialog = () => page.locator('[data-modal]')
const box = () => page.locator('[data-composer] textarea')
const toast = (kind: string) => page.locator(`[data-toast="${kind}"]`)
/** As by a click on a notification. */
const jump = async (id: string, title: string) => {
  await page.evaluate(session => window.fake.push('onOpenSession', session), id)
  await page.getByRole('heading', { name: title }).waitFor()
}
const toOther = () => jump('other', 'Search finds archived orders')

test.each([
  ['remove', () => page.keyboard.press('Meta+Backspace')],
  ['rename', () => page.getByRole('button', { name: 'Prices with tax' }).click()],
  ['run-pending', () => page.click('[data-pending="switch"]')],
])('the dialog "%s" goes with the session it was opened for', async (name, open) => {
  await show('held')
  await open()
  await page.locator(`[data-modal="${name}"]`).waitFor()
  await toOther()
  expect(await dialog().count()).toBe(0)
  await page.keyboard.press('Enter')
  for (const call of ['remove', 'setTitle', 'runPending'] as const)
    expect(await calls(call)).toEqual([])
  await jump('shown', 'Prices with tax in the cart')
  expect(await dialog().count()).toBe(0)
})

test('an answer that comes after its dialog is a toast, and changes no other session', async () => {
  await show('held')
  await hold('runPending')
  await page.click('[data-pending="switch"]')
  await page.click('[data-pending="confirm"]')
  await toOther()
  await page.click('[data-pending="switch"]')
  await settle({ ok: false, reason: 'No disk' })
  await toast('error').getByText('No disk').waitFor()
  expect(await page.getAttribute('[data-pending="switch"]', 'aria-pressed')).toBe('true')
})

test('a press on the switch while the notes are just being read asks about those that are held', async () => {
  await show('held')
  await change({ pendingCount: 1 })
  await hold('getPending')
  await page.click('[data-pending="switch"]')
  await settle([{ id: 'n9', text: 'Tell the team', createdAt: '' }])
  expect(await page.locator('[data-pending="preview"]').textContent()).toBe('Tell the team')
})

test('whoever takes a note back has it in the box, behind what is written there', async () => {
  await show('held')
  const note = await page.locator('[data-pending="item"] .two-lines').first().textContent()
  await box().fill('And then')
  await hold('removePending')
  const takeBack = () => page.locator('[data-pending="remove"]').first().press('Enter')
  await takeBack()
  expect(await calls('removePending')).toHaveLength(1)
  expect(await box().evaluate(field => field === document.activeElement)).toBe(true)
  await settle([])
  await painted()
  expect(await box().inputValue()).toBe(`And then\n\n${note}`)
  // Written anew, it is held again.
  await change({ pendingCount: 0 })
  expect(await page.getAttribute('[data-pending="switch"]', 'aria-pressed')).toBe('true')
})

test('a note that was sent at that moment isn’t in the box, too', async () => {
  await show('held')
  await hold('removePending')
  await page.locator('[data-pending="remove"]').first().click()
  await settle(null)
  await expect.poll(() => box().inputValue()).toBe('')
})

test('whoever starts to hold notes during a turn has the hands in the box', async () => {
  await show('idle')
  await change({ state: 'running' })
  await page.focus('[data-pending="switch"]')
  for (let i = 0; i < 3; i++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  expect(await box().evaluate(field => field === document.activeElement)).toBe(true)
  expect(await box().inputValue()).toBe('')
})

test('what could not be held is back in the box', async () => {
  await show('held')
  await page.evaluate(() =>
    window.fake.answer({ addPending: () => Promise.reject(new Error('No disk')) }),
  )
  await box().fill('Then tell the team')
  await page.keyboard.press('Meta+Enter')
  await toast('error').waitFor()
  expect(await box().inputValue()).toBe('Then tell the team')
  expect(await page.locator('[data-pending="item"]').count()).toBe(3)
})

test('running what is held turns the switch off; with nothing held no question is asked', async () => {
  await show('held')
  await page.evaluate(() => window.fake.answer({ runPending: { ok: true }, getPending: [] }))
  await page.click('[data-pending="switch"]')
  await page.keyboard.press('Meta+Enter')
  await dialog().waitFor({ state: 'detached' })
  const on = () => page.getAttribute('[data-pending="switch"]', 'aria-pressed')
  expect(await on()).toBe('false')
  await page.evaluate(() => window.fake.answer({ listSessions: [] }))
  await toOther()
  await page.click('[data-pending="switch"]')
  expect(await on()).toBe('true')
  await page.click('[data-pending="switch"]')
  expect(await on()).toBe('false')
  expect(await dialog().count()).toBe(0)
})

test('what was sent and only waits to be read isn’t run by the switch', async () => {
  await show('idle')
  const note = { id: 'n1', text: '/ship', createdAt: '', sent: true } as const
  await page.evaluate(sent => window.fake.answer({ getPending: [sent] }), note)
  await change({ pendingCount: 1, sentCount: 1 })
  for (const on of ['true', 'false']) {
    await page.click('[data-pending="switch"]')
    await page.locator(`[data-pending="switch"][aria-pressed="${on}"]`).waitFor()
  }
  expect(await dialog().count()).toBe(0)
})

test('a text outlives the box: the process ends, or the user looks at the list', async () => {
  page = await gallery.show('session/app')
  await page.getByText('Prices with tax in the cart').first().click()
  await box().fill('Half a thou')
  await change({ state: 'exited' })
  await page.getByRole('button', { name: 'Resume' }).click()
  expect(await calls('resume')).toHaveLength(1)
  await change({ state: 'waiting_input' })
  expect(await box().inputValue()).toBe('Half a thou')
  await page.keyboard.press('Meta+[')
  await box().waitFor({ state: 'detached' })
  await change({ state: 'running' })
  await page.getByText('Prices with tax in the cart').first().click()
  await expect.poll(() => box().evaluate(field => field === document.activeElement)).toBe(true)
  await page.keyboard.type('ght')
  expect(await box().inputValue()).toBe('Half a thought')
  // It belongs to its session.
  await toOther()
  expect(await box().inputValue()).toBe('')
})

test('an answer half written is there after a look at the list', async () => {
  page = await gallery.show('session/app')
  const open = () => page.getByText('Prices with tax in the cart').first().click()
  await open()
  await box().waitFor()
  await page.evaluate(
    event => window.fake.push('onChatAppend', 'shown', { seq: 900, event }),
    request('q1', { questions: [{ question: 'Where?', options: [{ label: 'Cart' }] }] }),
  )
  const answer = page.locator('[data-chat="question"] textarea')
  await answer.fill('Both, but')
  await page.keyboard.press('Meta+[')
  await answer.waitFor({ state: 'detached' })
  await open()
  expect(await answer.inputValue()).toBe('Both, but')
})

test('an interrupted turn leaves the next one its button, though a server runs on between them', async () => {
  await show('running')
  const backgroundTasks = [{ id: 'b', type: 'local_bash', description: 'dev', startedAt: 1 }]
  await page.click('[data-cancel]')
  await page.getByText('Waiting to interrupt').waitFor()
  await change({ state: 'background', backgroundTasks })
  await page.getByText('In background').waitFor()
  await change({ state: 'running' })
  await page.click('[data-cancel]')
  expect(await calls('interrupt')).toHaveLength(2)
})

test('who can’t see the screen hears that a turn has ended', async () => {
  await show('idle')
  await change({ state: 'running' })
  const region = await page
    .locator('.activity-row [role=status]', { hasText: 'Thinking' })
    .elementHandle()
  await change({ state: 'waiting_input' })
  // Only what changes inside a region that stays is spoken.
  await expect
    .poll(() => region?.evaluate(one => one.isConnected && one.textContent))
    .toBe('Waiting for input')
})

test('a turn that says nothing for long stands still, until it goes on', async () => {
  page = await gallery.show('session/running', { clock: true })
  const stalled = page.locator('.session-page.stalled')
  await page.clock.runFor(44_000)
  expect(await stalled.count()).toBe(0)
  await page.clock.runFor(3000)
  await stalled.waitFor()
  const states = await page
    .locator('.beat > i, .rail > i')
    .evaluateAll(marks => marks.map(mark => getComputedStyle(mark).animationPlayState))
  expect(new Set(states)).toEqual(new Set(['paused']))
  await page.evaluate(
    event => window.fake.push('onChatAppend', 'shown', { seq: 900, event }),
    said('Going on'),
  )
  await stalled.waitFor({ state: 'detached' })
})

test('files dropped anywhere on the page are attached once', async () => {
  await show('idle')
  const drop = async (target: string, type: 'dragover' | 'drop', kind: 'file' | 'text') =>
    page.locator(target).evaluate(
      (element, [name, what]) => {
        const dataTransfer = new DataTransfer()
        if (what === 'file') dataTransfer.items.add(new File(['x'], 'notes.txt'))
        else dataTransfer.setData('text/plain', 'words')
        element.dispatchEvent(
          new DragEvent(name, { bubbles: true, cancelable: true, dataTransfer }),
        )
      },
      [type, kind] as const,
    )
  const band = page.locator('[data-attach="dropzone"]')
  await drop('.tab-rail', 'dragover', 'text')
  expect(await band.count()).toBe(0)
  await drop('.tab-rail', 'dragover', 'file')
  await band.waitFor()
  await drop('.tab-rail', 'drop', 'file')
  await drop('[data-composer] textarea', 'drop', 'file')
  await expect.poll(() => page.locator('[data-attach="file"]').count()).toBe(2)
  expect(await band.count()).toBe(0)

  // A process that ends under the drag takes the box along, and no event says so.
  await drop('.tab-rail', 'dragover', 'file')
  await change({ state: 'exited' })
  await band.waitFor({ state: 'detached' })
})

test('a row that can’t be drawn costs only itself', async () => {
  await show('idle')
  await page.evaluate(() => {
    // The page tells of it there, and the scene would count as broken.
    console.error = () => {}
    for (const [seq, event] of [{ kind: 'user_echo' }, { kind: 'notice', text: 'Next' }].entries())
      window.fake.push('onChatAppend', 'shown', { seq: seq + 100, event } as never)
  })
  await page.getByText('Next').waitFor()
  await page.getByText('Could not read the conversation record').waitFor()
  expect(await box().isVisible()).toBe(true)
})
