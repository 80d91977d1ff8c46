import { Duplex } from 'node:stream'
import { expect, test } from 'vitest'
import { WebSocketConnection } from './websocket'

/** A frame as a browser sends it: masked. */
function masked(first: number, payload: Buffer): Buffer {
  const mask = Buffer.from([1, 2, 3, 250])
  const size = payload.length
  const length =
    size < 126
      ? Buffer.from([0x80 | size])
      : size < 65536
        ? Buffer.from([0x80 | 126, size >> 8, size & 255])
        : Buffer.from([0x80 | 127, 0, 0, 0, 0, 0, size >> 16, (size >> 8) & 255, size & 255])
  const data = payload.map((byte, index) => byte ^ mask[index % 4]!)
  return Buffer.concat([Buffer.from([first]), length, mask, data])
}

function connection() {
  const messages: (string | Uint8Array)[] = []
  const written: Buffer[] = []
  const stream = new Duplex({
    read() {},
    write(chunk, _encoding, done) {
      written.push(chunk)
      done()
    },
  })
  new WebSocketConnection(stream, { message: data => messages.push(data), closed() {} })
  return { messages, written, stream }
}

test.each([1, 3, 7, 4096, 1_000_000])('frames are read from pieces of %i bytes', async piece => {
  const { messages, written, stream } = connection()
  const long = 'ü'.repeat(300)
  const bytes = Buffer.alloc(70_001, 'xyz')
  const all = Buffer.concat([
    masked(0x81, Buffer.from('a')),
    masked(0x01, Buffer.from('in ')),
    masked(0x89, Buffer.from('ping')),
    masked(0x80, Buffer.from('parts')),
    masked(0x82, bytes),
    masked(0x81, Buffer.from(long)),
  ])
  for (let at = 0; at < all.length; at += piece) stream.push(all.subarray(at, at + piece))
  await expect.poll(() => messages.length).toBe(4)
  expect(messages[0]).toBe('a')
  expect(messages[1]).toBe('in parts')
  expect(bytes.equals(messages[2] as Uint8Array)).toBe(true)
  expect(messages[3]).toBe(long)
  expect(Buffer.concat(written)).toEqual(Buffer.from('\x8a\x04ping', 'latin1'))
})

test('whoever sends unmasked frames is no browser and is cut off', async () => {
  const { messages, written, stream } = connection()
  stream.push(Buffer.from([0x81, 1, 65]))
  await expect
    .poll(() => Buffer.concat(written))
    .toEqual(Buffer.from([0x88, 2, 1002 >> 8, 1002 & 255]))
  expect(messages).toEqual([])
})
