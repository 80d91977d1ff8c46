import { expect, test } from 'vitest'
import { proseLines } from './fenced-text'

test('code within a line opens no block: what stands below it would be lost', () => {
  const text = ['```npm i``` comes first', '- [ ] It works', '```sh', 'npm i', '```', 'Bye']
  expect(proseLines(text.join('\n'))).toEqual([text[0], text[1], 'Bye'])
})
