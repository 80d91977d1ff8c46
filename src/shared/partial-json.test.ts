import { expect, test } from 'vitest'
import { parsePartialJson } from './partial-json'

test.each<[string, unknown]>([
  ['', undefined],
  ['{', {}],
  ['{"history":"We st', { history: 'We st' }],
  ['{"a":1,"b', { a: 1 }],
  ['{"a":1,"b":', { a: 1 }],
  ['{"a":tru', {}],
  ['{"a":"x\\u30', { a: 'x' }],
  ['{"a":"x\\', { a: 'x' }],
  ['{"a":"C:\\\\u30', { a: 'C:\\u30' }],
  ['{"a":"she said \\"', { a: 'she said "' }],
  ['{"a":["b", {"c": [true, "d"]}, ', { a: ['b', { c: [true, 'd'] }] }],
  ['{"a":1} and so on', { a: 1 }],
  ['{"a":"one\ntwo"}', { a: 'one' }],
  ['No JSON', undefined],
  ['['.repeat(100_000), expect.anything()],
])('%.40s is read as far as it goes', (text, value) => {
  expect(parsePartialJson(text)).toEqual(value)
})

test('each longer piece of an answer shows at least as much of it', () => {
  const answer = {
    history: 'He asked for “tea”.\n\n- 日本茶\t"green"',
    questions: [{ terms: [], options: [{ pros: ['a', 'b'], recommended: false }], note: null }],
  }
  const text = JSON.stringify(answer, null, 1)
  let shown = 0
  for (let end = 1; end <= text.length; end++) {
    const now = JSON.stringify(parsePartialJson(text.slice(0, end))).length
    expect(now).toBeGreaterThanOrEqual(shown)
    shown = now
  }
  expect(parsePartialJson(text)).toEqual(answer)
})
