import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../../test/window/run/for-tests'
import { inputMethod } from '../../../../test/window/run/input-method'
import { answer, call, echo, said } from '../../../shared/session/test-events'

const gallery = openGallery()
const { arrive } = gallery
let page: Page

const count = () => page.locator('[data-chat-search-count]').textContent()
/** The text that is painted as the current hit, and how far its middle is from the view's. */
const current = () =>
  page.evaluate(() => {
    const [range] = CSS.highlights.get('vantrel-find-current') ?? []
    if (!(range instanceof Range)) return null
    const box = document.querySelector('.chat-pane')!.getBoundingClientRect()
    const { top, height } = range.getBoundingClientRect()
    const row = range.startContainer.parentElement?.closest('[data-vrow]')
    return {
      text: range.toString(),
      off: Math.round(Math.abs(top + height / 2 - box.top - box.height / 2)),
      row: row?.getAttribute('data-vrow'),
    }
  })
const open = async (text: string) => {
  await page.keyboard.press('Meta+f')
  await page.locator('[data-chat-search] input').fill(text)
}

test('a hit far above is found, brought to the middle, and left again', async () => {
  page = await gallery.show('chat/long')
  await open('instruction 7: go')
  await expect.poll(count).toBe('1/1')
  await expect.poll(current).toMatchObject({ text: 'Instruction 7: go', off: 0 })
  // What arrives neither moves the view nor takes the hit away.
  await arrive(echo('Instruction 7: go once more'))
  await expect.poll(count).toBe('1/2')
  expect(await current()).toMatchObject({ text: 'Instruction 7: go', off: 0 })
  await page.keyboard.press('Enter')
  await expect.poll(count).toBe('2/2')
  await expect.poll(async () => (await current())?.text).toBe('Instruction 7: go')
  await page.keyboard.press('Shift+Enter')
  await expect.poll(count).toBe('1/2')

  await page.keyboard.press('Escape')
  await expect.poll(() => page.locator('[data-chat-search]').count()).toBe(0)
  expect(await page.evaluate(() => CSS.highlights.size)).toBe(0)
})

test.each([940, 1280])('in a window of %i px the search lies over no text', async width => {
  page = await gallery.show('session/running', { theme: 'paper', width })
  await page.locator('.reply').first().waitFor()
  await open('the')
  await expect.poll(count).toBe('1/5')
  const search = (await page.locator('.chat-search').boundingBox())!
  const text = (await page.locator('.chat-pane').boundingBox())!
  expect(search.y + search.height).toBeLessThanOrEqual(text.y)
})

test('a hit opens what hides it: a result, a box, but not a long instruction', async () => {
  page = await gallery.show('chat/long')
  const long = `${'word word\n'.repeat(600)}needle`
  await arrive(
    call('n', 'cat hay'),
    answer('n', `${'hay\n'.repeat(100)}needle`),
    said(
      '<details><summary>More</summary>\n\n<details><summary>And</summary>a needle</details>\n</details>',
    ),
    echo(long),
    said('no more'),
  )
  // Only the instruction is in sight, with its head.
  await open('needle')
  await expect.poll(count).toBe('3/3')
  await page.getByText('Inside a collapsed long message').waitFor()
  expect(await page.locator('[data-find-row]').getAttribute('data-chat')).toBe('user')
  expect(await current()).toBeNull()

  await page.keyboard.press('Enter')
  await expect.poll(current).toMatchObject({ text: 'needle', off: expect.any(Number) })
  expect(await page.locator('[data-chat="tool"] pre').count()).toBe(1)
  await page.keyboard.press('Enter')
  await expect.poll(() => page.locator('details[open]').count()).toBe(2)
  await expect.poll(async () => (await current())?.text).toBe('needle')
  await page.keyboard.press('Escape')
  expect(await page.getByText('needle').count()).toBe(2)
})

test('closing gives the focus back, but does not go back to where it was', async () => {
  page = await gallery.show('chat/long')
  await arrive(said('needle'), said('line\n'.repeat(50)), call('n'), answer('n'))
  const head = page.locator('[data-chat="tool"] button').last()
  await head.click()
  await open('needle')
  await expect.poll(current).toMatchObject({ text: 'needle', off: 0 })
  const top = () => page.locator('.chat-pane').evaluate(box => box.scrollTop)
  const before = await top()
  await page.keyboard.press('Escape')
  expect(await head.evaluate(button => document.activeElement === button)).toBe(true)
  expect(await top()).toBe(before)
})

test('typing opens only what hides the hit that it goes to', async () => {
  page = await gallery.show('chat/long')
  // The result stands just above the view, where rows are drawn.
  await arrive(
    call('n', 'cat hay'),
    answer('n', 'needle'),
    said('line\n'.repeat(25)),
    said(`${'line\n'.repeat(20)}needle`),
  )
  await open('needle')
  await expect.poll(count).toBe('2/2')
  await expect.poll(current).toMatchObject({ text: 'needle' })
  expect(await page.locator('[data-chat="tool"] pre').count()).toBe(0)
})

test('the words of the application are not searched, and every drawn hit has its number', async () => {
  page = await gallery.show('chat/ordinary')
  await open('your instruction')
  await expect.poll(count).toBe('No results')
  await page.locator('[data-chat-search] input').fill('ta')
  await expect.poll(count).toMatch(/^\d+\/\d+$/)
  const [first, total] = (await count())!.split('/').map(Number) as [number, number]
  // Through all of them: data and screen must mean the same place.
  const rows: number[] = []
  for (let i = 0; i < total; i++) {
    const at = ((first + i - 1) % total) + 1
    await expect.poll(count).toBe(`${at}/${total}`)
    await expect.poll(async () => (await current())?.text.toLowerCase()).toBe('ta')
    rows[at - 1] = Number((await current())!.row!.slice(1))
    await page.keyboard.press('Enter')
  }
  expect(rows).toEqual(rows.toSorted((a, b) => a - b))
})

test('Japanese text is searched once it is composed', async () => {
  page = await gallery.show('chat/ordinary')
  await open('')
  const { compose, finish } = await inputMethod(page)
  await compose('ぜいり')
  await page.keyboard.press('Escape')
  expect(await page.locator('[data-chat-search]').count()).toBeGreaterThan(0)
  expect(await count()).toBe('')
  await finish('税率')
  await expect.poll(count).toBe('1/1')
})

test('a wish to find a text lands on the last time it was said', async () => {
  page = await gallery.show('chat/search')
  await expect.poll(count).toMatch(/^(\d+)\/\d+$/)
  expect(await page.locator('[data-chat-search] input').inputValue()).toBe('tax')
  await expect.poll(async () => (await current())?.text).toBe('tax')
})
