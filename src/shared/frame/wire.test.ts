import { expect, test } from 'vitest'
import { decode, encode } from './wire'

test.each([
  ['plain data', { a: [1, 'ä\ud800', null, true, { b: [] }] }],
  ['undefined, kept where it stands', { a: undefined, list: [undefined, 1] }],
  ['numbers that JSON lacks', [Number.NaN, Number.POSITIVE_INFINITY]],
  ['byte arrays of any length', { bytes: new Uint8Array([0, 255]), none: new Uint8Array() }],
  ['a name that looks like a mark', { '\u0000': 'undefined', deep: { '\u0000': undefined } }],
  ['a name that every object has', JSON.parse('{"__proto__": {"x": 1}, "list": [1]}')],
])('%s come through', (_, value) => {
  const packet = encode(value)
  expect(decode(packet)).toStrictEqual(value)
  const marked = { value, extra: undefined, bytes: new Uint8Array(3) }
  expect(decode(encode(marked))).toStrictEqual(marked)
})

test.each([[() => {}], [new Date()], [new Map()], [Symbol('s')]])(
  '%s is refused, as by a desktop frame',
  value => {
    expect(() => encode({ list: [value] })).toThrow(TypeError)
  },
)
