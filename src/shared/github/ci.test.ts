import { beforeAll, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { ciFixInstruction, ciProgress, ciRedText } from './ci'
import { newestOpenPr } from './pull-requests'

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

test('the newest open pull request has the highest number', () => {
  const prs = [
    { number: 3, state: 'OPEN' },
    { number: 5, state: 'OPEN' },
    { number: 9, state: 'MERGED' },
  ]
  expect(newestOpenPr(prs)).toBe(5)
  expect(newestOpenPr(prs.slice(2))).toBeNull()
})
