import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openGallery } from '../../../test/window/run/for-tests'
import { pitch, settleOffset, sortIndex, sortShift } from './sort-slots'

const gallery = openGallery()
let page: Page

const log = () => page.locator('output').textContent()
const order = () => page.locator('li').allTextContents()

/** Presses a row and moves the pointer from there, in steps as a hand does. */
async function grab(id: string, dx: number, dy: number): Promise<void> {
  const box = (await page.locator(`[data-sort-id=${id}]`).boundingBox())!
  const [x, y] = [box.x + 60, box.y + 20]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + dx, y + dy, { steps: 5 })
}

test('rows of different heights make room for each other', () => {
  // Gaps of 10 between rows of 20, 40 and 60.
  const slots = [
    { top: 0, height: 20 },
    { top: 30, height: 40 },
    { top: 80, height: 60 },
  ]
  expect([sortIndex(slots, 0, 39), sortIndex(slots, 0, 41), sortIndex(slots, 0, 500)]).toEqual([
    0, 1, 2,
  ])
  expect([pitch(slots, 0), pitch(slots, 2)]).toEqual([30, 70])
  expect([0, 1, 2].map(index => sortShift(slots, 0, 1, index))).toEqual([0, -30, 0])
  expect([0, 1, 2].map(index => sortShift(slots, 2, 0, index))).toEqual([70, 70, 0])
  expect([settleOffset(slots, 0, 2), settleOffset(slots, 2, 0), settleOffset(slots, 1, 1)]).toEqual(
    [120, -80, 0],
  )
})

test('a row is sorted by the pointer, and a click stays a click', async () => {
  page = await gallery.show('try/sorting', { motion: true })
  await grab('a', 1, 2)
  await page.mouse.up()
  expect(await log()).toBe('open a')

  await grab('a', 0, 85)
  expect(await page.locator('i').textContent()).toBe('a')
  // Nothing changes places on the page before the row has settled.
  expect(await order()).toEqual(['a', 'b', 'c', 'd'])
  await page.mouse.up()
  await page.waitForFunction(() => document.querySelector('output')?.textContent === 'a to 2')
  expect(await order()).toEqual(['b', 'c', 'a', 'd'])
  expect(await page.locator('[data-sorting], [data-sort], li[style*=translate]').count()).toBe(0)
})

test('a drag that is let go outside, cancelled or overtaken changes nothing', async () => {
  page = await gallery.show('try/sorting')
  const settled = () => page.waitForSelector('[data-sorting]', { state: 'detached' })
  await grab('d', 300, -100)
  await page.mouse.up()
  await settled()
  expect([await order(), await log()]).toEqual([['a', 'b', 'c', 'd'], ''])

  await grab('b', 0, 60)
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Escape')
  await settled()
  // Neither the drawer behind nor the row under the pointer heard of it.
  await page.mouse.up()
  expect([await order(), await log()]).toEqual([['a', 'b', 'c', 'd'], ''])

  await grab('c', 0, -60)
  await page.evaluate(() => document.getElementById('add')?.click())
  await settled()
  await page.mouse.up()
  expect([await order(), await log()]).toEqual([['a', 'b', 'c', 'd', 'e'], ''])
  await page.keyboard.press('Escape')
  expect(await log()).toBe('drawer closed')
})

test('a drop means something only where it is accepted', async () => {
  page = await gallery.show('try/dropping')
  await page.dragAndDrop('#one', '#three')
  await page.dragAndDrop('#one', '#one')
  expect(await log()).toBe('')
  await page.dragAndDrop('#one', '#two')
  expect(await log()).toBe('one on two')
  expect(await page.locator('[data-over=true], [data-grabbed=true]').count()).toBe(0)
})

test('a file that nobody takes is refused, one that somebody took is left alone', async () => {
  page = await gallery.show('try/dropping')
  const outcomes = await page.evaluate(() => {
    const drop = (taken: boolean, type: string, withFile: boolean) => {
      const dataTransfer = new DataTransfer()
      if (withFile) dataTransfer.items.add(new File(['x'], 'x.txt'))
      else dataTransfer.setData('text/plain', 'x')
      const event = new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true })
      const take = (dropped: Event) => dropped.preventDefault()
      if (taken) document.body.addEventListener(type, take, { once: true })
      const spy = event.preventDefault.bind(event)
      let refused = false
      event.preventDefault = () => {
        refused = !taken || event.defaultPrevented
        spy()
      }
      document.body.dispatchEvent(event)
      return refused
    }
    return [
      drop(false, 'drop', true),
      drop(false, 'dragover', true),
      drop(true, 'drop', true),
      drop(false, 'drop', false),
    ]
  })
  expect(outcomes).toEqual([true, true, false, false])
})
