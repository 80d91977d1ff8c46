import { expect, test } from 'vitest'
import { type Glyph, glyphAmong, glyphOf } from './glyph-of'
import { ROW_WALK_MS, type Rows, type RowWalk, stepRows } from './row-walk'

const rows = (ids: string, more: Partial<Rows> = {}): Rows => ({
  ids: [...ids],
  focused: null,
  picked: null,
  current: null,
  ...more,
})

test.each<[string, Rows, 1 | -1, string | undefined]>([
  ['from nowhere down', rows('abc'), 1, 'a'],
  ['from nowhere up', rows('abc'), -1, 'c'],
  ['from the focus, whatever else is chosen', rows('abc', { focused: 'a', picked: 'c' }), 1, 'b'],
  ['from the chosen row', rows('abc', { picked: 'b', current: 'a' }), 1, 'c'],
  [
    'from the one on the screen, when the chosen row is gone',
    rows('abc', { picked: 'x', current: 'b' }),
    -1,
    'a',
  ],
  ['no further than the end', rows('abc', { focused: 'c' }), 1, 'c'],
  ['no further than the beginning', rows('abc', { focused: 'a' }), -1, 'a'],
  ['nowhere', rows(''), 1, undefined],
])('a walk begins %s', (_, now, by, at) => {
  expect(stepRows(null, now, by, 0)?.at).toBe(at)
})

test('a walk keeps to the order in which it began, until a row comes in or a while has passed', () => {
  const walk: RowWalk = { order: [...'abcd'], at: 'b', last: 0 }
  const next = (now: Rows, time = 100) => stepRows(walk, now, 1, time)?.at
  // The row it is on has moved to the front, and the next one has gone.
  expect(next(rows('bad', { focused: 'b' }))).toBe('d')
  expect(next(rows('bad', { current: 'b' }))).toBe('d')
  expect(next(rows('bad', { focused: 'b' }), ROW_WALK_MS)).toBe('a')
  expect(next(rows('baxd', { focused: 'b' }))).toBe('a')
  expect(next(rows('bad', { focused: 'a' }))).toBe('d')
})

test('a repository keeps its letter and its colour', () => {
  expect(glyphOf('acme/shop')).toEqual({ letter: 'S', hue: glyphOf('acme/shop').hue })
  const letters = ['me/.dotfiles', 'me/_9lives', 'me/在庫', 'me/𠮷野家', 'me/---', ''].map(
    label => glyphOf(label).letter,
  )
  expect(letters.join('')).toBe('D9在𠮷??')
  // Another colour at the next start would be taken for another repository.
  expect(['acme/shop', 'acme/docs', 'northwind/importer'].map(label => glyphOf(label).hue)).toEqual(
    [3, 0, 0],
  )
})

test('repositories that would look alike differ, and none changes when another joins', () => {
  const alike = Array.from({ length: 90 }, (_, at) => `acme/s${at + 10}`)
    .filter(label => glyphOf(label).hue === 1)
    .slice(0, 8)
  const worn = new Map<string, Glyph>()
  const hues = (labels: string[]) => labels.map(label => glyphAmong(worn, label).hue)
  const first = alike.filter((_, at) => at % 3 === 1)
  const before = hues(first)
  const all = hues(alike)
  expect(hues(first)).toEqual(before)
  expect(all.filter((hue, at) => hue === all[at + 1])).toEqual([])
})
