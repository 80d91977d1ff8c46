import { expect, test } from 'vitest'
import { GrowingList } from './growing-list'

const upTo = (count: number) => Array.from({ length: count }, (_, i) => i)

test.each([0, 1, 511, 512, 513, 1024, 1500])('holds what an array of %i would', count => {
  const all = GrowingList.of(upTo(count))
  let grown = GrowingList.of<number>()
  for (const item of upTo(count)) grown = grown.append([item])
  for (const list of [all, grown, GrowingList.of(upTo(3)).append(upTo(count).slice(3))]) {
    if (count < 3 && list.length !== count) continue
    expect([...list]).toEqual(upTo(count))
    expect(list.slice()).toEqual(upTo(count))
    expect(list.slice(510, 1030)).toEqual(upTo(count).slice(510, 1030))
    expect([list.at(0), list.at(-1), list.at(count)]).toEqual([
      upTo(count).at(0),
      upTo(count).at(-1),
      undefined,
    ])
  }
})

test('stays as it was when another list grows from it', () => {
  const list = GrowingList.of(upTo(600))
  const one = list.append([1])
  const other = list.append([2]).with(0, 9)
  expect([list.length, one.at(-1), other.at(-1), one.at(0), other.at(0)]).toEqual([600, 1, 2, 0, 9])
  expect(() => list.with(600, 0)).toThrow(RangeError)
})
