import { beforeAll, expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import { setLocale } from '../../shared/i18n'
import type { LedgerRow } from '../../shared/team/ledger'
import { doneLine, doneSummary, memberLine, toTeamTree, waitingSlip } from './team-tree'

beforeAll(() => setLocale('en'))

const row = (fields: Partial<LedgerRow>): LedgerRow => ({
  id: '',
  memberId: '',
  memberTitle: 'Cart',
  assignment: 'Show the tax',
  state: 'working',
  pr: null,
  ci: null,
  ai: null,
  openable: true,
  waitingOn: [],
  ...fields,
})

test('each assignment stands in one place of the tree', () => {
  const rows = [
    row({ id: 'now', memberId: 'm', state: 'working' }),
    row({ id: 'woken', memberId: 'n', state: 'starting' }),
    row({ id: 'slot', state: 'waitingSlot' }),
    row({ id: 'left', memberId: 'gone', state: 'ci' }),
    row({ id: 'earlier', memberId: 'm', state: 'reported' }),
    row({ id: 'reported', memberId: 'o', state: 'reported' }),
    row({ id: 'merged', memberId: 'p', state: 'merged' }),
  ]
  const tree = toTeamTree(rows, ['m', 'n', 'o', 'p'])
  const ids = (some: Iterable<LedgerRow>) => [...some].map(({ id }) => id)
  expect(ids(tree.current.values())).toEqual(['now', 'woken', 'reported'])
  expect(ids(tree.waiting)).toEqual(['slot'])
  expect(ids(tree.done)).toEqual(['left', 'earlier', 'merged'])
})

test('what is said of an assignment', () => {
  const counted = (...states: LedgerRow['state'][]) =>
    doneSummary(states.map(state => row({ state })))
  expect(memberLine(row({}), makeCard({ state: 'running' }))).toBe('working')
  expect(memberLine(row({}), makeCard({ state: 'waiting_input' }))).toBeNull()
  expect(memberLine(row({ pr: 612, ci: 'CI green' }), makeCard())).toBe('PR #612 · CI green')
  const cutOff = row({ state: 'cutOff', pr: 612 })
  expect(memberLine(cutOff, makeCard())).toBe('cut off by a restart · PR #612')
  expect(waitingSlip(row({ state: 'waiting' }))).toBe('Waiting: Cart')
  expect(waitingSlip(row({ memberTitle: '', state: 'waiting', waitingOn: ['#5', 'Tax'] }))).toBe(
    'Waiting: Show the tax (starts after #5, Tax is merged)',
  )
  expect(doneLine(row({ state: 'merged', pr: 600 }))).toBe('merged · PR #600 · Cart: Show the tax')
  expect(counted('stopped')).toBe('1 finished assignment (stopped 1)')
  expect(counted('closed', 'ci', 'merged', 'merged')).toBe(
    '4 finished assignments (merged 2 · closed 1 · CI 1)',
  )
})
