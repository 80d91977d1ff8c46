import { expect, test } from 'vitest'
import { Link } from './link'
import type { Packet } from './wire'

test('a line whose sockets keep breaking delivers everything once and in order', () => {
  const got: unknown[] = []
  const here = new Link(() => {})
  const there = new Link(message => got.push(message))
  const total = 2000
  let sent = 0
  // Each socket loses what was under way when it broke.
  for (let size = 1; sent < total; size = (size * 7) % 300) {
    const underWay: Packet[] = []
    there.connect(packet => here.take(packet), here.received)
    here.connect(packet => underWay.push(packet), there.received)
    for (let i = 0; i < size && sent < total; i++) here.send({ number: sent++ })
    for (const packet of underWay.slice(0, size / 2)) there.take(packet)
    here.disconnect()
    there.disconnect()
    here.send({ number: sent++ })
  }
  there.connect(packet => here.take(packet), here.received)
  here.connect(packet => there.take(packet), there.received)
  expect(got).toEqual(Array.from({ length: sent }, (_, number) => ({ number })))
  // What came isn't kept for a next time.
  expect(here.waiting).toBeLessThan(100)
})
