import { describe, expect, test } from 'vitest'
import { readConciergeRun } from '../concierge/run'
import { isCompleteRecord, normalizeRecord } from './record'

const run = { parent: 3, title: '', base: 'main', phase: 'ci', startedAt: '2026-01-01T00:00:00Z' }

describe('a stored session', () => {
  test.each<[string, unknown, unknown]>([
    ['pending', 'text', []],
    ['pending', [{ id: '1', text: 'a' }, { id: '2' }, null], [{ id: '1', text: 'a' }]],
    ['seenParallel', 2.7, 2],
    ['seenParallel', -1, 0],
    ['unseenTurns', '3', 0],
    ['groupId', '', null],
    ['baseBranch', 5, null],
    ['concierge', 'true', false],
    ['namedPr', { number: 0 }, undefined],
    ['namedPr', { number: 12, head: '' }, { number: 12, head: null }],
    ['cutFrom', { ref: 'refs/heads/main' }, undefined],
    ['cutFrom', { commit: 'abcd', ref: 5 }, { commit: 'abcd', ref: null }],
    ['chrome', false, false],
  ])('reads %s %j as %j', (field, stored, expected) => {
    expect(normalizeRecord({ id: 'a', [field]: stored })).toHaveProperty('id', 'a')
    expect(normalizeRecord({ [field]: stored })[field as 'id']).toEqual(expected)
  })

  test('that is no object at all still reads', () => {
    expect(normalizeRecord(null)).toMatchObject({ pending: [], model: null, unseenTurns: 0 })
    expect(isCompleteRecord(normalizeRecord(null))).toBe(false)
  })
})

describe('a stored automatic run', () => {
  test.each([
    [{ parent: 0 }, null],
    [{}, { parent: 3, after: 3 }],
    [
      { parent: null, after: 0 },
      { parent: null, after: 0 },
    ],
    [{ title: undefined }, null],
    [{ base: '' }, null],
    [{ result: 'merged' }, { phase: 'ci', result: null }],
    [{ phase: 'flying' }, { phase: null, result: 'stopped' }],
    [
      { phase: null, result: 'merged' },
      { phase: null, result: 'merged' },
    ],
    [{ startedAt: '' }, { startedAt: '1970-01-01T00:00:00.000Z' }],
    [
      { ciFixes: -1, pr: 1.5 },
      { ciFixes: 0, pr: null },
    ],
  ])('with %j reads as %j', (change, expected) => {
    const read = readConciergeRun({ ...run, ...change })
    if (expected === null) expect(read).toBeNull()
    else expect(read).toMatchObject(expected)
  })
})
