import { expect, test } from 'vitest'
import { decodePng } from './png'
import { png } from './test-png'

// Two pixels wide, one line a filter; each line reads as red, then half-clear blue.
const red = [255, 0, 0, 255]
const blue = [0, 0, 255, 128]

test('every filter gives the same pixels back', () => {
  const lines = [
    [0, ...red, ...blue],
    [1, ...red, 1, 0, 255, 129],
    [2, ...Array(8).fill(0)],
    [3, 128, 0, 0, 128, 129, 0, 128, 193],
    [
      4,
      ...Array(4).fill(0),
      ...blue.map((value, i) => (value - nearest(red[i]!, value, red[i]!)) & 255),
    ],
  ]
  const image = decodePng(png([2, 5, 8, 6], lines))
  expect(image && [image.width, image.height]).toEqual([2, 5])
  expect(image && [...image.data]).toEqual(
    Array(5)
      .fill([...red, ...blue])
      .flat(),
  )
})

test('palettes, grey and interlaced pictures are read', () => {
  const palette = png([3, 1, 2, 3], [[0, 0b00011000]], {
    PLTE: [1, 2, 3, 4, 5, 6, 7, 8, 9],
    tRNS: [255, 0],
  })
  expect([...decodePng(palette)!.data]).toEqual([1, 2, 3, 255, 4, 5, 6, 0, 7, 8, 9, 255])
  const grey = png([2, 1, 1, 0], [[0, 0b01000000]])
  expect([...decodePng(grey)!.data]).toEqual([0, 0, 0, 255, 255, 255, 255, 255])
  // Passes: the corner, then the pixel beside it, then the second row.
  const interlaced = png(
    [2, 2, 8, 0, 1],
    [
      [0, 10],
      [0, 20],
      [0, 30, 40],
    ],
  )
  expect([...decodePng(interlaced)!.data].filter((_, i) => i % 4 === 0)).toEqual([10, 20, 30, 40])
})

test('what is no picture, or only half of one, is null', () => {
  const whole = png([2, 1, 8, 0], [[0, 1, 2]])
  const short = png([2, 2, 8, 0], [[0, 1, 2]])
  expect([Buffer.from('GIF89a'), whole.subarray(0, 40), short].map(decodePng)).toEqual([
    null,
    null,
    null,
  ])
})

function nearest(left: number, up: number, corner: number): number {
  const sum = left + up - corner
  const [a, b, c] = [left, up, corner].map(value => Math.abs(sum - value)) as [
    number,
    number,
    number,
  ]
  return a <= b && a <= c ? left : b <= c ? up : corner
}
