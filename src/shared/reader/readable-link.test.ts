import { expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { readableLinks, withReadingNote } from './readable-link'

const WEB = 'https://app.slack.com/client/T0123/C0456'
const COPIED = 'https://workshop.slack.com/archives/C0123/p1700000000000000?thread_ts=1'

test.each([
  ['a sentence that ends behind it', `See ${WEB}. And ${COPIED}?!`, [WEB, COPIED]],
  [
    'brackets, quotes and Japanese around it',
    `(${WEB}) "${COPIED}"、${COPIED}&x=1を読んで`,
    [WEB, COPIED, `${COPIED}&x=1`],
  ],
  ['the same one as http', `${WEB} ${WEB.replace('https', 'http')}`, [WEB]],
  [
    'a conversation without a post',
    'https://W.slack.com/archives/C0123',
    ['https://w.slack.com/archives/C0123'],
  ],
  ['half an address', 'https://app.slack.com/client/T0123 https://w.slack.com/archives/c0123', []],
  ['another host', 'https://slack.com.example/archives/C0123 https://slack.com/archives/C0123', []],
])('links that can be read: %s', (_, text, hrefs) => {
  expect(readableLinks(text).map(({ href }) => href)).toEqual(hrefs)
})

test('only the person’s own words are searched, and the note goes last', () => {
  setLocale('en')
  expect(withReadingNote(`preface ${WEB}\n\nhello`, 'hello')).toBe(`preface ${WEB}\n\nhello`)
  const noted = withReadingNote('body', `${WEB} ${COPIED}`)
  expect(noted).toMatch(/^body\n\n\(From Vantrel\) /)
  expect(noted).toContain(`\`vantrel read '${WEB}'\` / \`vantrel read '${COPIED}'\``)
})
