import { expect, test } from 'vitest'
import { keepFollowing } from './follow-bottom'
import { offsetsOf, partsOf, RowHeights, rangeAround, rangeOf } from './virtual-rows'

const offsets = offsetsOf([100, 50, 50, 300, 100])

test.each([
  // top, height, overscan, follow
  [[0, 100, 0, false], '0-1'],
  [[100, 50, 0, false], '1-2'],
  [[99, 52, 0, false], '0-3'],
  [[200, 100, 50, false], '2-4'],
  [[0, 150, 0, true], '3-5'],
  [[0, 900, 900, true], '0-5'],
  // Scrolled beyond all rows, as when the list behind it became shorter.
  [[700, 100, 0, false], '5-5'],
] as const)('a view of %j draws the rows %s', ([top, height, overscan, follow], expected) => {
  const { start, end } = rangeOf(offsets, { top, height, overscan, follow })
  expect(`${start}-${end}`).toBe(expected)
})

test('without a height and at the end, two views of 900 px are drawn', () => {
  const many = offsetsOf(Array(100).fill(96))
  expect(rangeAround(many, { top: 0, height: 0 }, true)).toEqual({ start: 81, end: 100 })
  expect(rangeAround(offsetsOf([]), { top: 0, height: 0 }, true)).toEqual({ start: 0, end: 0 })
})

test.each([
  [[2, 4], [], '~0-2 2-4 ~4-9'],
  [[0, 9], [3], '0-9'],
  [[4, 6], [0, 8], '0-1 ~1-4 4-6 ~6-8 8-9'],
  [[4, 6], [3, 5, 6], '~0-3 3-7 ~7-9'],
  [[9, 9], [7, 2, 12], '~0-2 2-3 ~3-7 7-8 ~8-9'],
] as const)('rows %j with %j pinned stand as %s', ([start, end], pinned, expected) => {
  const parts = partsOf({ start, end }, pinned, 9)
  expect(parts.map(({ kind, from, to }) => `${kind === 'gap' ? '~' : ''}${from}-${to}`)).toEqual(
    expected.split(' '),
  )
})

test('measured rows move those below them, and new rows are expected to be 96 px high', () => {
  const heights = new RowHeights()
  expect([...heights.offsets(2)]).toEqual([0, 96, 192])
  expect([heights.measured(0, 40), heights.measured(0, 40.5), heights.measured(1, 0)]).toEqual([
    true,
    false,
    false,
  ])
  expect([...heights.offsets(3)]).toEqual([0, 40, 136, 232])
  heights.measured(2, 10)
  expect([...heights.offsets(9)].at(3)).toBe(146)
})

test.each([
  ['the first notice', true, null, [0, 0], true],
  ['within reach of the end', true, [500, 0], [430, 70], true],
  ['further away', true, [500, 0], [400, 100], false],
  ['a return', false, [400, 100], [440, 60], true],
  ['a little up, near the end', false, [500, 0], [450, 50], false],
  ['rows above became lower', false, [450, 50], [420, 50], false],
  ['rows above became higher', false, [450, 50], [480, 50], false],
] as const)('%s', (_, following, before, now, expected) => {
  const spot = ([top, below]: readonly [number, number]) => ({ top, below })
  expect(keepFollowing(following, before && spot(before), spot(now))).toBe(expected)
})
