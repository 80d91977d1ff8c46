import { expect } from 'vitest'
import { journey, type Kit, paste } from './kit'
import { sessionsOn } from './sessions-on'

const PARTS = Array.from({ length: 60 }, (_, at) => `Part ${at + 1} begins here.`)
const LINES = Array.from({ length: 400 }, (_, at) => `line ${at + 1}\n`).join('')

journey('a long conversation is copied whole, and found where it was left', kit => read(kit, false))
journey('the same in the new layout', kit => read(kit, true))

async function read(kit: Kit, nextUi: boolean) {
  const told = PARTS.map(part => ({ say: `${part}\n\n${'It goes on for a while. '.repeat(40)}` }))
  const steps = [{ write: { file: 'long.txt', text: LINES } }, ...told]
  kit.standIns.claude({ turns: [{ if: { text: 'Tell' }, steps }] })
  const { repo } = kit.clone()
  const page = await kit.attach(await kit.start())
  const { quorl, launch, tell } = sessionsOn(page)
  await quorl.setNextUi(nextUi)
  await page.reload()
  const id = await launch(repo)
  await page.locator(`[data-session-id="${id}"]`).click()
  await tell(id, 'Tell the whole story')

  const chat = page.locator('[data-pane="chat"] .chat-pane')
  const part = (number: number) => chat.getByText(PARTS[number - 1]!)
  const below = () => chat.evaluate(box => box.scrollHeight - box.scrollTop - box.clientHeight)
  const scrollUpTo = async (number: number) => {
    await chat.hover()
    while ((await part(number).count()) === 0) {
      await page.mouse.wheel(0, -600)
      await page.evaluate(() => new Promise(requestAnimationFrame))
    }
    await part(number).scrollIntoViewIfNeeded()
  }
  const position = { x: 1, y: 4 }

  await part(60).waitFor()
  await scrollUpTo(55)
  await part(55).click({ position })
  await scrollUpTo(5)
  await part(5).click({ position, modifiers: ['Shift'] })
  await page.keyboard.press('ControlOrMeta+C')
  expect((await paste(page)).match(/Part \d+ begins here\./g)).toEqual(PARTS.slice(4, 54))

  const top = async () => Math.round((await part(5).boundingBox())?.y ?? -1)
  const left = await top()
  await page.click('[data-tab="changes"]')
  await page.locator('[data-station="local"] b', { hasText: '1' }).waitFor()
  await page.locator('[data-diff="file"]', { hasText: 'long.txt' }).click()
  await page.getByText('line 400').scrollIntoViewIfNeeded()
  const place = () => page.locator('[data-pane="changes"]').evaluate(pane => pane.scrollTop)
  const read = await place()
  expect(read).toBeGreaterThan(1000)
  await page.click('[data-tab="chat"]')
  await expect.poll(top).toBe(left)
  await kit.shot(page, 'back in the conversation')
  await page.click('[data-tab="changes"]')
  await expect.poll(place).toBe(read)
  await kit.shot(page, 'back in the changes')

  await page.click('[data-tab="chat"]')
  expect(await below()).toBeGreaterThan(1000)
  await page.locator('[data-composer] textarea').fill('Write about tea')
  await page.keyboard.press('Meta+Enter')
  await chat.getByText('Write about tea').first().waitFor()
  await expect.poll(below).toBeLessThan(2)
}
