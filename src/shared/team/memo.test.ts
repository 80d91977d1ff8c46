import { beforeAll, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { type MemoView, memoLine } from './memo'

beforeAll(() => setLocale('en'))

const memo: MemoView = {
  no: 3,
  text: 'Ask about the bill',
  with: null,
  due: null,
  source: 'ai',
  createdAt: new Date(2026, 10, 8, 9, 5).getTime(),
  replyTo: null,
}

test.each<[Partial<MemoView>, string]>([
  [{}, '[M3] (11/8 09:05) Ask about the bill'],
  [
    { source: 'human', with: 'w'.repeat(201), due: 'Friday' },
    `[M3] Human instruction (11/8 09:05): Ask about the bill (with: ${'w'.repeat(200)}… / due: Friday)`,
  ],
  [
    { text: 'x'.repeat(2001), replyTo: 'Shall I?' },
    `[M3] (11/8 09:05) ${'x'.repeat(2000)}… (only the head is shown; 2,001 characters in all. Read the whole with \`vantrel memo show 3\`) (in reply to the end of the previous reply: "Shall I?")`,
  ],
])('%#', (fields, line) => expect(memoLine({ ...memo, ...fields })).toBe(line))
