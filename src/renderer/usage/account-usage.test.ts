import { beforeAll, expect, test } from 'vitest'
import type { AccountView } from '../../shared/accounts/accounts'
import type { UsageLimits, UsageWindow } from '../../shared/accounts/usage'
import { setLocale } from '../../shared/i18n'
import {
  accountOfRepo,
  nextResetAt,
  pressedRepoMeters,
  repoAccountSign,
  worstMeter,
} from './account-usage'

beforeAll(() => setLocale('en'))

const NOW = Date.parse('2026-12-30T10:00:00Z')
const limits = (...windows: Partial<UsageWindow>[]): UsageLimits => ({
  windows: windows.map(window => ({
    key: 'five_hour',
    name: '',
    utilization: 0,
    resetsAt: null,
    ...window,
  })),
  fetchedAt: NOW,
  orgId: null,
  subscriptionType: null,
})
const view = (fields: Partial<AccountView>): AccountView => ({
  id: 'default',
  kind: 'login',
  label: 'taro',
  detail: '',
  identity: null,
  isDefault: false,
  builtin: false,
  ready: true,
  check: 'done',
  repoCount: 0,
  limits: null,
  region: null,
  ...fields,
})

test('the fullest window counts, as long as it has not been reset', () => {
  const week = { key: 'seven_day', utilization: 98 } as const
  const some = limits({ utilization: 4 }, week)
  expect(worstMeter(some, NOW)?.id).toBe('seven_day')
  const over = limits({ utilization: 4 }, { ...week, resetsAt: '2026-12-30T09:59:00Z' })
  expect(worstMeter(over, NOW)).toMatchObject({ id: 'five_hour', percent: 4 })
  expect(worstMeter(limits({ utilization: 130 }), NOW)?.percent).toBe(100)
  expect(worstMeter(null, NOW)).toBeNull()
})

test('the next reset is the first that lies ahead', () => {
  const at = (resetsAt: string | null) => ({ resetsAt })
  const some = limits(at('2026-12-31T00:00:00Z'), at('2026-12-30T09:00:00Z'), at(null), at('soon'))
  expect(nextResetAt(some, NOW)).toBe(Date.parse('2026-12-31T00:00:00Z'))
  expect(nextResetAt(limits(at(null)), NOW)).toBeNull()
})

test('a repository shows the figures of its own account, or none', () => {
  const full = limits({ utilization: 96 })
  const accounts = [view({ isDefault: true }), view({ id: 'work', limits: full })]
  const linked = (accountId: string | null) => ({ key: null, accountId, reason: null })
  expect(accountOfRepo(accounts, undefined)).toBeNull()
  expect(accountOfRepo(accounts, linked(null))?.id).toBe('default')
  expect(accountOfRepo(accounts, linked('gone'))).toBeNull()

  const tabs = ['a', 'b', 'c'].map(repo => ({ repo, repoPath: `/${repo}` }))
  const pressed = pressedRepoMeters(
    tabs,
    { '/a': linked(null), '/b': linked('work') },
    accounts,
    NOW,
  )
  expect([...pressed].map(([repo, meter]) => [repo, meter.level])).toEqual([['b', 'crit']])
})

test.each([
  [{ isDefault: true }, 'Default · taro'],
  [{}, 'taro'],
  [
    { kind: 'bedrock', label: 'Bedrock · dev', region: 'eu-west-1', isDefault: true },
    'Bedrock · dev · eu-west-1',
  ],
  [{ kind: 'bedrock', label: 'Bedrock · dev', region: '' }, 'Bedrock · dev'],
] as [Partial<AccountView>, string][])('%o is called %s', (fields, sign) => {
  expect(repoAccountSign(view(fields))).toBe(sign)
})
