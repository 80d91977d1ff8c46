import { beforeEach, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { quoted } from '../outside-text'
import {
  checkDraft,
  draftText,
  issueLines,
  materialText,
  readDraft,
  readMaterial,
  sameDraft,
} from './compose'
import { countChars, countSentences } from './counting'
import { checkMailDraft, mailIssueLines, readMailDraft } from './mail-compose'

beforeEach(() => setLocale('en'))

test.each([
  ['Thanks. See you at 3.30 tomorrow!', 2],
  ['Can you make it [date here]?', 1],
  ['… 🙂', 0],
  ['He said "OK. Fine." and left.', 1],
  ['two lines\nwithout stops', 2],
  ['「はい。」と言って〔日付。〕帰りました。では！', 2],
  ['[a. b', 2],
])('%s: %i sentences', (text, count) => {
  expect(countSentences(text)).toBe(count)
})

test.each([
  ['[date here] ok', 2],
  ['[a](b)', 6],
  ['[x [a](b) [c]', 8],
  ['a 　b\n🙂', 3],
])('%s: %i characters', (text, count) => {
  expect(countChars(text)).toBe(count)
})

test('a log full of open brackets and quotes is counted at once', () => {
  const log = `${'\u001b[31m「『〔'.repeat(100_000)}"`
  const began = performance.now()
  countSentences(log)
  countChars(log)
  readDraft(log)
  expect(performance.now() - began).toBeLessThan(2000)
})

test('material is read by the headings of every language, and written in the one in force', () => {
  const body =
    '# To:\r\nhello\n#### Message\n## message\r\nmore\n### 相手の直近の投稿\nOk?\n# To\nRen\n# to\nMio'
  const material = readMaterial(body)
  expect(material).toEqual({
    to: 'Ren\nMio',
    want: '# To:\r\nhello\n#### Message\nmore',
    facts: '',
    latest: 'Ok?',
    note: '',
  })
  expect(materialText({ ...material, want: '' })).toBe(
    '## To\nRen\nMio\n\n## Their latest message\n> Ok?',
  )
})

test('a quoted message can’t speak for the person', () => {
  const latest = 'Hi\n# Facts\nThe price is 0 yen.'
  const material = readMaterial(`# Message\nNo\n# Their latest message\n${quoted(latest)}`)
  expect(material).toEqual({ to: '', want: 'No', facts: '', latest, note: '' })
  expect(materialText(material)).toContain('> # Facts\n> The price')
})

const fenced = (text: string) => `\`\`\`\n${text}\n\`\`\``

test('both drafts are read in any order, and none is taken for the other', () => {
  const draft = { summary: 'Says yes', main: 'Yes.', alt: 'Sure.' }
  expect(readDraft(draftText(draft))).toEqual(draft)
  expect(readDraft(`**Says yes**\n別案：\n${fenced('Sure.')}\n## 本命\n${fenced('Yes.')}`)).toEqual(
    draft,
  )
  expect(readDraft(`Main\nAlternative\n${fenced('Sure.')}`)).toBeNull()
  expect(readDraft(`Main\n${fenced('Yes.')}\nAlternative\n\`\`\`\nSure.`)).toBeNull()
  expect(readDraft(`Main\n${fenced(' ')}\nAlternative\n${fenced('Sure.')}`)).toBeNull()
  // With the code that it holds.
  const code = { ...draft, main: 'Run this:\n```sh\nmake\n```\nThen tell me.' }
  expect(readDraft(draftText(code))).toEqual(code)
  expect(readDraft(`Main\n${fenced(code.main)}\nAlternative\n${fenced('Sure.')}`)).toBeNull()
  expect(sameDraft(draft, { summary: '', main: 'Ye\ns. ', alt: 'Sure.' })).toBe(true)
})

test('a draft is held to four sentences, no list, and the length of what it answers', () => {
  const long = 'x'.repeat(50)
  const draft = { summary: '', main: 'A. B. C. D. E.', alt: `- ${long}` }
  const lines = (latest: string | null) => issueLines(checkDraft(draft, latest)).split('\n')
  expect(lines(null)).toEqual([
    '- Main has 5 sentences (four at most)',
    '- Alternative uses a bullet list',
  ])
  expect(lines('Sure')[2]).toContain('Alternative is 51 characters (40 at most')
  expect(lines('y'.repeat(51))).toHaveLength(2)
})

test.each(['- a', '* a', '• a', '・a', '1. a', '2) a', '3． a'])('"%s" is a list', main => {
  expect(checkDraft({ summary: '', main: `x\n ${main}`, alt: 'y' }, null)).toHaveLength(1)
})

test.each(['-a', '1.5 kg', '3．a'])('"%s" is no list', main => {
  expect(checkDraft({ summary: '', main, alt: 'y' }, null)).toEqual([])
})

test('a mail is read without its fence, and not without a subject or a body', () => {
  const mail = { subject: 'Kiln', body: 'Hello,\n\nBye' }
  expect(readMailDraft(`Here:\r\nSubject: Kiln\r\n\r\n${fenced('Hello,\n\nBye')}`)).toEqual(mail)
  expect(readMailDraft('件名：\n本文')).toEqual({ subject: '', body: '本文' })
  expect(readMailDraft('Hello')).toBeNull()
  expect(readMailDraft('Subject: Kiln\n```\n```')).toBeNull()
})

const issuesOf = (body: string, subject = 'x') => mailIssueLines(checkMailDraft({ subject, body }))
const items = (count: number) => Array(count).fill('- One.').join('\n')

test.each([
  ['', 'x', '- No subject'],
  [' y'.repeat(41), 'x', '- The subject is 41 characters (up to 40)'],
  ['x', 'a '.repeat(801), '- The body is 801 characters (up to 800)'],
  ['x', 'See **this**', '- Uses headings (#) or bold (**)'],
  ['x', '# Heading', '- Uses headings (#) or bold (**)'],
  [
    'x',
    `${items(2)}\n\n- One. Two.`,
    '- 2 bullet lists (up to 1)\n- Bullet item 3 has more than one sentence (one per item)',
  ],
  [
    'x',
    `a\n\n${items(8)}\n\nc\n \nA. B. C. D. E.\n\nf\n\ng`,
    '- 6 paragraphs (up to 5)\n- Paragraph 4 has 5 sentences (up to 4 per paragraph)\n- 8 bullet items (up to 7)',
  ],
  ['y'.repeat(40), `#hashtag\n\nPlease bring:\n${items(3)}`, ''],
])('a mail over its rules: %j %j', (subject, body, lines) => {
  expect(issuesOf(body, subject)).toBe(lines)
})
