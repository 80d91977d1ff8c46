import { afterEach, expect, test } from 'vitest'
import { setLocale, t } from '../../shared/i18n'
import { warmGlyphs } from './glyph-warm'
import { adoptLocale } from './locale'

afterEach(() => setLocale('ja'))

test('the window speaks the chosen language, and its own when nobody tells which', async () => {
  const root = { lang: 'ja' } as HTMLElement
  const japanese = t.common.cancel
  await adoptLocale({ getLocale: () => Promise.reject(new Error('no answer')) }, root)
  expect([root.lang, t.common.cancel]).toEqual(['ja', japanese])
  await adoptLocale({ getLocale: async () => 'en' }, root)
  expect([root.lang, t.common.cancel]).toEqual(['en', 'Cancel'])
})

test.each(['onmessage', 'onerror'] as const)('the glyph worker ends at its %s', ending => {
  const sent: unknown[] = []
  let ended = 0
  const worker = {
    postMessage: (message: unknown) => sent.push(message),
    terminate: () => ended++,
    onmessage: null as (() => void) | null,
    onerror: null as (() => void) | null,
  }
  warmGlyphs('13px Inter, sans-serif', () => worker as never)
  expect(sent).toEqual([{ font: '13px Inter, sans-serif', text: '▸▾' }])
  expect(ended).toBe(0)
  worker[ending]?.()
  expect(ended).toBe(1)
})

test('a page without workers goes without warm glyphs', () => {
  warmGlyphs('13px Inter', null)
  warmGlyphs('13px Inter', () => {
    throw new Error('not allowed')
  })
})
