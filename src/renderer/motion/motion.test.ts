import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import { openGallery } from '../../../test/window/run/for-tests'
import { picturesIn } from '../../../test/window/run/pictures'
import { elapsedSince } from '../../shared/elapsed-since'
import { setLocale } from '../../shared/i18n'
import { elapsedText, resetTimeText } from './elapsed-text'

const gallery = openGallery()

/** Another application comes to the front, or this one again. */
const turn = (page: Page, to: 'focus' | 'blur') =>
  page.evaluate(event => {
    document.hasFocus = () => event === 'focus'
    window.dispatchEvent(new Event(event))
  }, to)

test('times are as short as they can be', () => {
  setLocale('en')
  const seconds = [2, 3, 59, 60, 187, 3599, 3600, 3900]
  expect(seconds.map(elapsedText)).toEqual([
    '',
    '3s',
    '59s',
    '1m 00s',
    '3m 07s',
    '59m 59s',
    '1h 00m',
    '1h 05m',
  ])
  expect([0, 59, 60, 1439, 1440].map(elapsedSince)).toEqual(['0m', '59m', '1h', '23h', '1d'])
  const at = new Date(2026, 11, 30, 9, 5).getTime()
  expect([0, at, at / 1000].map(resetTimeText)).toEqual(['', 'resumes at 9:05', 'resumes at 9:05'])
})

test('seconds, silence and a pressed "Interrupt" belong to one session', async () => {
  const page = await gallery.show('try/strip', { clock: true })
  const strip = page.locator('[role=status]').first()
  await page.clock.runFor(44_000)
  expect(await strip.textContent()).toBe('Thinking44sInterrupt')
  await page.clock.runFor(1000)
  expect(await strip.textContent()).toBe('No response is arriving45sInterrupt')
  await page.click('#event')
  expect(await strip.textContent()).toBe('Thinking45sInterrupt')
  await page.click('[data-cancel]')
  expect(await strip.textContent()).toBe('Interrupting45sWaiting to interrupt')
  await page.clock.runFor(45_000)

  await page.click('#next')
  expect(await strip.textContent()).toBe('ThinkingInterrupt')
  await page.clock.runFor(3000)
  expect(await strip.textContent()).toBe('Thinking3sInterrupt')
})

test('what moves all day rests while another application is in front', async () => {
  const page = await gallery.show('overview/busy', { motion: true })
  const moving = () =>
    page.evaluate(() => document.getAnimations().filter(one => one.playState === 'running').length)
  await expect.poll(moving).toBeGreaterThan(4)
  // The window begins to listen a moment after it first moves.
  await turn(page, 'blur')
  await expect.poll(moving).toBe(0)
  await turn(page, 'focus')
  await expect.poll(moving).toBeGreaterThan(4)
})

test('what waits calls three times, and then the window rests, also for what is out of sight', async () => {
  const page = await gallery.show('root/app', { motion: true })
  const cards = Array.from({ length: 100 }, (_, n) =>
    makeCard({ sessionId: `s${n}`, state: 'waiting_permission', question: 'Which one?' }),
  )
  await page.evaluate(all => window.fake.push('onCards', all), cards)
  await page.waitForFunction(() => document.getAnimations().length > 0)
  await expect.poll(() => picturesIn(page, 500), { timeout: 40_000 }).toBe(0)
})

test('toasts make room for newer ones and leave by themselves', async () => {
  const page = await gallery.show('try/toasts', { clock: true })
  const shown = () => page.locator('[data-toast]').allTextContents()
  await page.click('#a')
  await page.clock.runFor(1000)
  for (const text of ['b', 'c', 'd', 'b']) await page.click(`#${text}`)
  expect(await shown()).toEqual(['c', 'd', 'b'])
  await page.clock.runFor(3900)
  expect(await shown()).toEqual(['c', 'd', 'b'])
  await page.clock.runFor(200)
  expect(await shown()).toEqual([])

  await page.click('#A')
  await page.click('#b')
  await page.clock.runFor(12_000)
  expect(await shown()).toHaveLength(2)
  // Nobody reads them behind another application.
  await turn(page, 'blur')
  await page.clock.runFor(60_000)
  expect(await shown()).toHaveLength(2)
  await turn(page, 'focus')
  await page.clock.runFor(12_000)
  expect(await shown()).toEqual([])
})
