import { expect, test } from 'vitest'
import { cellBoxes, type ShotImage, shotDiff } from './shot-diff'
import { shotPairs, shotReason } from './shot-pairs'

test('pictures make a pair by their name', () => {
  const files = [
    ...['after-Login.png', 'Before-Login.PNG', 'before-login.png', 'before-a.b-c.webp'],
    ...['before-.png', 'before_x.png', 'shot.png', 'notes.txt', 'reason.md', 'after-x.svg'],
    ...['after-Banana.jpg', 'after-Banana.jpeg'],
  ]
  const pairs = shotPairs(files).map(({ name, before, after }) => [name, before, after])
  expect(pairs).toEqual([
    ['a.b-c', 'before-a.b-c.webp', null],
    ['Banana', null, 'after-Banana.jpeg'],
    ['login', 'before-login.png', null],
    ['Login', 'Before-Login.PNG', 'after-Login.png'],
  ])
})

test('the reason is the first line that says anything', () => {
  expect(shotReason('\r\n \n  No screen changes \r\nMore')).toBe('No screen changes')
  expect(shotReason('x'.repeat(201))).toBe(`${'x'.repeat(200)}…`)
  expect([null, '', ' \n\r\n'].map(shotReason)).toEqual([null, null, null])
})

/** A grey picture with other values at some pixels. */
function picture(width: number, height: number, pixels: [number, number, number[]][] = []) {
  const image: ShotImage = { width, height, data: new Uint8Array(width * height * 4).fill(100) }
  for (const [x, y, values] of pixels) image.data.set(values, (y * width + x) * 4)
  return image
}

test.each([
  ['equal pictures', [], { kind: 'same' }],
  ['another transparency', [[3, 3, [100, 100, 100, 0]]], { kind: 'same' }],
  ['as much as a rendering varies', [[3, 3, [108, 92, 108, 100]]], { kind: 'same' }],
  [
    'a little more, in the corner',
    [[99, 49, [109, 92, 108, 100]]],
    { kind: 'changed', areas: 1, boxes: [{ x: 0.96, y: 0.96, w: 0.04, h: 0.04 }] },
  ],
] as const)('%s', (_, pixels, expected) => {
  const after = picture(
    100,
    50,
    pixels.map(([x, y, values]) => [x, y, [...values]]),
  )
  const diff = shotDiff(picture(100, 50), after)
  const rounded = JSON.parse(JSON.stringify(diff), (_key, value) =>
    typeof value === 'number' ? Math.round(value * 1e6) / 1e6 : value,
  )
  expect(rounded).toEqual(expected)
})

test('pictures of different sizes aren’t compared', () => {
  expect(shotDiff(picture(100, 50), picture(100, 51))).toEqual({ kind: 'size' })
})

test('cells that touch are one place, and the largest places come first', () => {
  const marks = ['#..#.', '.#.#.', '.....', '####.']
  const marked = [...marks.join('')].map(mark => mark === '#')
  expect(cellBoxes(marked, 5, 4)).toEqual([
    { c0: 0, r0: 0, c1: 2, r1: 2 },
    { c0: 3, r0: 0, c1: 4, r1: 2 },
    { c0: 0, r0: 3, c1: 4, r1: 4 },
  ])

  const black = [0, 0, 0, 0]
  const twelve = Array.from({ length: 12 }, (_, i): [number, number, number[]] => [
    i * 32,
    0,
    black,
  ])
  const wide: [number, number, number[]][] = [
    [350, 50, black],
    [352, 66, black],
  ]
  const diff = shotDiff(picture(400, 96), picture(400, 96, [...twelve, ...wide]))
  expect(diff).toMatchObject({ kind: 'changed', areas: 13 })
  const [largest, ...rest] = 'boxes' in diff ? diff.boxes : []
  expect(largest!.w).toBeGreaterThan(rest[0]!.w)
  expect(rest).toHaveLength(7)
})
