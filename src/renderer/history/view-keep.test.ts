import { expect, test } from 'vitest'
import { type KeptView, keepViews } from './view-keep'

const opened = (id: string): KeptView => ({ id, peekOnly: false })
const peeked = (id: string): KeptView => ({ id, peekOnly: true })
const caps = { all: 4, peeked: 2 }

test.each<[string, KeptView[], KeptView, string, KeptView[], string[]]>([
  ['room for all', [opened('a')], opened('b'), '', [opened('a'), opened('b')], []],
  [
    'the oldest goes',
    ['a', 'b', 'c', 'd'].map(opened),
    opened('e'),
    '',
    ['b', 'c', 'd', 'e'].map(opened),
    ['a'],
  ],
  [
    'a protected one stays',
    ['a', 'b', 'c', 'd'].map(opened),
    opened('e'),
    'a',
    ['a', 'c', 'd', 'e'].map(opened),
    ['b'],
  ],
  [
    'all are protected: more than the limit stay',
    ['a', 'b', 'c', 'd'].map(opened),
    opened('e'),
    'abcd',
    ['a', 'b', 'c', 'd', 'e'].map(opened),
    [],
  ],
  [
    'the oldest peek goes, though an opened one is older',
    [opened('a'), peeked('b'), peeked('c')],
    peeked('d'),
    '',
    [opened('a'), peeked('c'), peeked('d')],
    ['b'],
  ],
  ['once opened, a peek changes nothing', [opened('a')], peeked('a'), '', [opened('a')], []],
  ['a peek that is opened is opened', [peeked('a')], opened('a'), '', [opened('a')], []],
])('%s', (_, order, seen, protect, kept, drop) => {
  expect(keepViews(order, seen, id => protect.includes(id), caps)).toEqual({ order: kept, drop })
})
