import { beforeEach, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { readDone, readNewMemo, readShow } from './memo-call'
import { addMemo, emptySheet, moveOpen, replyToOf, usableSheet } from './memo-sheet'

beforeEach(() => setLocale('en'))

test.each([
  ['3, 5,7 done and merged', [3, 5, 7], 'done and merged'],
  ['3 5 finished', [3], '5 finished'],
  [' m3,#3,M4', [3, 4], null],
  ['3 first\nsecond', [3], 'first\nsecond'],
])('done %j', (args, numbers, note) => expect(readDone(args)).toEqual({ numbers, note }))

test('what begins with no number closes nothing, and one is shown at a time', () => {
  expect(['', 'done 3', '3x', ',3'].map(readDone)).toEqual([null, null, null, null])
  expect([' #3 ', '3 4', '', 'M12'].map(readShow)).toEqual([3, null, null, 12])
})

test.each([
  [
    'ask about the bill --with the sales desk --due next Friday',
    { text: 'ask about the bill', with: 'the sales desk', due: 'next Friday' },
  ],
  ['--due today', { text: '', with: null, due: 'today' }],
  ['use --without-x --with', { text: 'use --without-x', with: null, due: null }],
])('add %j', (args, words) => expect(readNewMemo(args)).toEqual(words))

test('a short answer keeps what it answers, as long as its language takes it for short', () => {
  expect(replyToOf('y'.repeat(80), ' Shall\n I? ')).toBe('Shall I?')
  expect(replyToOf('y'.repeat(81), 'Shall I?')).toBeNull()
  expect(replyToOf('ok', `a${'b'.repeat(400)}`)).toBe(`…${'b'.repeat(400)}`)
  expect([null, ' \n'].map(last => replyToOf('ok', last))).toEqual([null, null])
  setLocale('ja')
  expect(replyToOf('y'.repeat(41), 'Shall I?')).toBeNull()
})

test('open memos move with new numbers, and numbers are never given twice', () => {
  const memo = { with: null, due: null, source: 'ai', replyTo: null } as const
  const sheetOf = (...texts: string[]) =>
    texts.reduce((sheet, text) => addMemo(sheet, { ...memo, text }, 5), emptySheet())
  const from = sheetOf('a', 'b', 'c')
  from.items[1]!.doneAt = 9
  const moved = moveOpen(from, sheetOf('x', 'y', 'z'))
  expect(moved.from).toMatchObject({ next: 4, items: [{ text: 'b' }] })
  expect(moved.to.next).toBe(6)
  expect(moved.to.items.slice(3)).toMatchObject([
    { no: 4, text: 'a', createdAt: 5 },
    { no: 5, text: 'c' },
  ])

  const [first] = from.items
  const stored = { next: 2, items: [first, { ...first, no: 7 }, { ...first, no: '8' }, null] }
  expect(usableSheet(stored)).toMatchObject({ next: 8, items: [{ no: 1 }, { no: 7 }] })
  expect(usableSheet({ next: 3 })).toBeNull()
})
