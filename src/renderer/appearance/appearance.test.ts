import { expect, test } from 'vitest'
import { openGallery } from '../../../test/window/run/for-tests'
import type { QuorlApi } from '../../shared/api-spec'
import { adoptTheme, currentTheme } from './appearance'

const gallery = openGallery()
const failing = () => Promise.reject(new Error('gone'))

async function painted(theme: unknown, nextUi: unknown) {
  const root = { dataset: {} } as HTMLElement
  const answer = (value: unknown) => async () => (value === 'fails' ? failing() : value)
  const api = { getTheme: answer(theme), getNextUi: answer(nextUi) } as unknown as QuorlApi
  await adoptTheme(api, root)
  return { ...root.dataset, current: currentTheme(root) }
}

test('the page is painted with what its layout can draw', async () => {
  expect(await painted('paper', false)).toEqual({ theme: 'vantrel', current: 'vantrel' })
  expect(await painted('classic', 'fails')).toEqual({ theme: 'classic', current: 'classic' })
  expect(await painted('mauve', false)).toEqual({ theme: 'vantrel', current: 'vantrel' })
  expect(await painted('classic', true)).toEqual({ ui: 'next', theme: 'paper', current: 'paper' })
  expect(await painted('black', true)).toEqual({ ui: 'next', theme: 'black', current: 'black' })
  expect(await painted('fails', true)).toEqual({ ui: 'next', current: 'vantrel' })
})

test('a switch of the layout that was not stored goes back instead of reloading', async () => {
  const page = await gallery.show('try/next-ui')
  const button = page.locator('button')
  const pressed = () => button.getAttribute('aria-pressed')
  // The call is answered all the same; only asking again tells.
  await button.click()
  await page.waitForSelector('text=failed')
  expect(await pressed()).toBe('false')
  await page.evaluate(() => window.fake.answer({ getNextUi: true }))
  await button.click()
  await page.waitForSelector('text=reloaded')
  expect(await pressed()).toBe('true')
})
