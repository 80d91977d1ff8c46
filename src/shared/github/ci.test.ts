import { beforeAll, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { ciFixInstruction, ciProgress, ciRedText, ciVerdict, hasPassed } from './ci'

beforeAll(() => setLocale('en'))

test('a red CI is told in one sentence, on the screen and to the session', () => {
  const red = ciRedText({ pr: 7, failed: ['lint', 'unit'] })
  expect(red).toBe('CI failed on PR #7 (lint, unit)')
  expect(ciRedText({ pr: 7, failed: [] })).toBe('CI failed on PR #7 (no check names available)')
  expect(ciFixInstruction({ pr: 7, failed: ['lint', 'unit'] })).toMatch(red)
})

test('the progress counts what is settled', () => {
  const check = (name: string, state: 'pending' | 'success' | 'failure') => ({ name, state })
  const checks = [check('a', 'pending'), check('b', 'success'), check('c', 'failure')]
  expect(ciProgress(checks)).toEqual({ done: 2, total: 3, running: ['a'] })
  expect(ciProgress([])).toBeNull()
})

test.each([
  [[], 'none'],
  [['failure', 'pending'], 'pending'],
  [['success', 'failure'], 'red'],
  [['success', 'success'], 'green'],
] as const)('checks %j are %s', (states, verdict) => {
  expect(ciVerdict(states.map(state => ({ name: 'x', state })))).toBe(verdict)
})

test('a pull request without checks has passed at the second look only', () => {
  expect(hasPassed('none', false)).toBe(false)
  expect(hasPassed('none', true)).toBe(true)
  expect(hasPassed('green', false)).toBe(true)
})
