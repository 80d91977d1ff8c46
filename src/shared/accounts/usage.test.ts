import { beforeEach, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { fmtClock, forAccount, toMeters, type UsageLimits, type UsageWindow } from './usage'

beforeEach(() => setLocale('en'))

const NOW = Date.parse('2026-12-30T12:00:00Z')
const window = (
  key: UsageWindow['key'],
  utilization: number,
  more: Partial<UsageWindow> = {},
): UsageWindow => ({ key, name: '', utilization, resetsAt: null, ...more })
const limits = (...windows: UsageWindow[]): UsageLimits => ({
  windows,
  fetchedAt: NOW,
  orgId: 'a',
  subscriptionType: 'max',
})

test.each([
  [79.5, { utilization: 80, percent: 80, level: 'warn' }],
  [79.4, { utilization: 79, percent: 79, level: 'normal' }],
  [94.5, { utilization: 95, percent: 95, level: 'crit' }],
  [130, { utilization: 130, percent: 100, level: 'crit' }],
])('%d percent are drawn as %o', (utilization, meter) =>
  expect(toMeters(limits(window('five_hour', utilization)), NOW)).toMatchObject([meter]),
)

test('windows that have reset are gone, and only the fullest model is left', () => {
  const meters = toMeters(
    limits(
      window('five_hour', 96, { resetsAt: '2026-12-30T11:59:00Z' }),
      window('seven_day', 10, { resetsAt: 'soon' }),
      window('model', 40, { name: 'Haiku' }),
      window('model', 70, { name: 'Opus' }),
      window('model', 99, { name: 'Sonnet', resetsAt: '2026-12-30T12:00:00Z' }),
    ),
    NOW,
  )
  expect(meters.map(({ id, longLabel }) => [id, longLabel])).toEqual([
    ['seven_day', 'Weekly (all models)'],
    ['model:Opus', 'Weekly (Opus)'],
  ])
})

test('figures are hidden only when they are known to be those of another login', () => {
  const own = limits(window('five_hour', 1))
  expect(forAccount(own, 'b')).toBe(null)
  for (const orgId of ['a', '', null, undefined]) expect(forAccount(own, orgId)).toBe(own)
  expect(forAccount({ ...own, orgId: null }, 'b')).not.toBe(null)
})

test('a clock shows the local time, or what is no time as it came', () => {
  expect(fmtClock(new Date(2026, 7, 2, 6, 9).getTime())).toBe('8/2 06:09')
  expect(fmtClock('tomorrow')).toBe('tomorrow')
})
