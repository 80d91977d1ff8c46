import { beforeAll, expect, test } from 'vitest'
import { foldAttachments, imageMime, splitAttachments, summaryText } from './attachments'
import { setLocale } from './i18n'

beforeAll(() => setLocale('en'))

test.each([
  [' Look ', ['/a/b c.PNG', '/x.heic'], 'Look\n\n`/a/b c.PNG`\n`/x.heic`', 'Look'],
  ['', ['/a.png'], '`/a.png`', '1 image'],
  ['', ['/a.png', '/b.png', '/c.txt'], '`/a.png`\n`/b.png`\n`/c.txt`', '3 files'],
  ['Look', [], 'Look', 'Look'],
])('%j with %j', (body, paths, folded, summary) => {
  expect(foldAttachments(body, paths)).toBe(folded)
  expect(splitAttachments(folded)).toEqual({ body: body.trim(), paths })
  expect(summaryText(folded)).toBe(summary)
})

test('paths that the person wrote stay in the text', () => {
  for (const text of ['See\n`/a.png`\nplease', '`/a.png`\n', foldAttachments('x', ['/a`b'])]) {
    expect(splitAttachments(text)).toEqual({ body: text, paths: [] })
  }
})

test('an extension alone is no image', () => {
  expect([imageMime('a.JPG'), imageMime('.png'), imageMime('a.b/c')]).toEqual([
    'image/jpeg',
    null,
    null,
  ])
})
