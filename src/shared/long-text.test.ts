import { expect, test } from 'vitest'
import { clipLongText } from './long-text'

const lines = (count: number, line = 'a') => Array(count).fill(line).join('\n')
const wide = 'b'.repeat(199)

test.each([
  ['at both limits', 'a'.repeat(4601) + lines(200), null],
  ['one character more', 'a'.repeat(5001), { head: 'a'.repeat(2000), hidden: 3001 }],
  ['one line more', lines(201), { head: lines(40), hidden: 401 - 79 }],
  [
    'half a sign at the cut',
    `a${'😀'.repeat(3000)}`,
    { head: `a${'😀'.repeat(999)}`, hidden: 4002 },
  ],
  ['few lines', lines(30, wide), { head: `${lines(10, wide)}\n`, hidden: 3999 }],
])('%s', (_, text, expected) => {
  expect(clipLongText(text)).toEqual(expected)
})
