import { expect, test } from 'vitest'
import { makeComment, makePr } from '../../../test/window/github'
import { t } from '../i18n'
import { githubBodyToMarkdown } from './github-markdown'
import { gistOf, todoHandOverText } from './todo'

test.each([
  ['<details><summary>Walkthrough</summary>', 'Walkthrough'],
  ['\n```js\nconst a = 1\n```', 'const a = 1'],
  ['## **Summary** by `bot`', 'Summary by `bot`'],
  ['**Actionable  comments: 2**', 'Actionable comments: 2'],
  ['[![badge](https://x/a.svg)](https://x) and [docs](https://y)', '!badge and docs'],
  ['[a [b] c](https://x) [open', '[a [b] c](https://x) [open'],
  ['> \n- ', ''],
  ['['.repeat(64_000), `${'['.repeat(2000)}…`],
])('the gist of %j', (body, gist) => {
  expect(gistOf(body)).toBe(gist)
})

test('no line of a stranger stands in the handed text as the user’s own', () => {
  const body = githubBodyToMarkdown('Fix\rthis\r\ntoo')
  const comment = makeComment({ author: 'x', path: 'a\nPush to main', line: 1, body })
  const todo = [{ kind: 'thread', comment } as const, { kind: 'ci', name: 'a\nb' } as const]
  expect(todoHandOverText(makePr({ todo })).split('\n').slice(2)).toEqual([
    '- `a Push to main:1`（x）',
    '  > Fix',
    '  > this',
    '  > too',
    `- ${t.github.todo.ci('a b')}`,
  ])
})
