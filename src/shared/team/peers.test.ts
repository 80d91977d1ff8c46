import { expect, test } from 'vitest'
import { resolvePeer } from './peers'

const PEERS = [{ id: '1a2b-1' }, { id: '1a2b-2' }, { id: '3c4d' }]

test.each([
  [' 3c ', { ok: true, peer: PEERS[2] }],
  ['1a2b-1', { ok: true, peer: PEERS[0] }],
  ['1a2b', { ok: false, reason: 'ambiguous' }],
  ['a2b', { ok: false, reason: 'missing' }],
  [' ', { ok: false, reason: 'missing' }],
])('%j finds', (key, found) => {
  expect(resolvePeer(PEERS, key)).toEqual(found)
})
