import { expect, test } from 'vitest'
import { alignOptions, optionName } from './align-options'

test.each([
  ['Under the price (Recommended)', 'Under the price'],
  ['価格の下（ 推奨 ）', '価格の下'],
  ['(recommended) first', '(recommended) first'],
])('"%s" is called "%s"', (label, name) => {
  expect(optionName(label)).toBe(name)
})

test.each([
  ['in another order', ['A', 'B', 'C (Recommended)'], ['C', 'A', 'B'], ['A', 'B', 'C']],
  [
    'still being written, one reworded',
    ['A', 'B', 'C'],
    ['C', 'The B'],
    [undefined, undefined, 'C'],
  ],
  ['all there, one reworded', ['A', 'B', 'C'], ['C', 'The B', 'A'], ['A', 'The B', 'C']],
  ['two of one name', ['A', 'A'], ['A', 'A'], ['A', 'A']],
  ['without a name yet', ['A', 'B'], [undefined], [undefined, undefined]],
])('options %s', (_, card, written, paired) => {
  const options = written.map(label => ({ label }))
  expect(alignOptions(card, options).map(({ option }) => option?.label)).toEqual(paired)
})
