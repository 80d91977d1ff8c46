import { beforeEach, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { ledgerText } from './ledger'
import { assignmentLine, depLabel, depVerdict, patchPr } from './ledger-deps'
import type { LedgerDep, TeamLedgerEntry } from './ledger-entry'
import { type LedgerLive, toLedgerRows } from './ledger-rows'
import { testEntry } from './test-entry'

beforeEach(() => setLocale('en'))

const WORKING: LedgerLive = { phase: 'working', reviewing: false, stopped: false }

function rowsOf(entries: Partial<TeamLedgerEntry>[], live: LedgerLive | null = WORKING) {
  const memberOf = (id: string) => (id === 'member-1' ? { title: 'theme', live } : null)
  return toLedgerRows(
    entries.map((entry, index) => testEntry({ id: `e${index}`, ...entry })),
    memberOf,
  )
}

const round = (blocking: number, more = {}) => ({ kind: 'posted' as const, blocking, ...more })

test.each<[string, Partial<TeamLedgerEntry>, LedgerLive | null, string]>([
  ['before its run', { opened: false, grill: true }, null, 'grilling'],
  ['its run is lost', {}, null, 'stopped'],
  ['the person stopped its member', {}, { ...WORKING, stopped: true }, 'interrupted'],
  ['another one came', { stoppedAt: 5 }, WORKING, 'stopped'],
  ['gone in the middle', { memberId: 'gone' }, null, 'stopped'],
  ['checks run', { pr: 4, ciFixes: 1 }, { ...WORKING, phase: 'ci' }, 'ci, CI pending (1 fix)'],
  [
    'a fourth review runs',
    { pr: 4, ci: 'green', ai: [round(1), round(2), round(0)] },
    { phase: 'reviewing', reviewing: true, stopped: false },
    'reviewing, CI green, AI review round 4, running',
  ],
  [
    'findings are fixed',
    { pr: 4, ci: 'red', ai: [round(1, { retried: true })] },
    WORKING,
    'working, CI red (0 fixes), AI review round 1, fixing 1 finding (re-run after the usage limit)',
  ],
  [
    'reported with findings',
    { pr: 4, end: 'reviewLeft', ai: [round(1), round(2)] },
    { phase: 'reviewing', reviewing: true, stopped: false },
    'reported, CI green, AI review round 2, 2 findings left',
  ],
  [
    'reported with none left',
    { pr: 4, end: 'red', ai: [round(2)], aiLeft: 0 },
    null,
    'reported, CI red (0 fixes), AI review round 1, findings fixed',
  ],
  [
    'red since a change that the person asked for',
    { pr: 4, end: 'green', ci: 'red' },
    null,
    'reported, CI red (0 fixes)',
  ],
  ['green since such a change', { pr: 4, end: 'red', ci: 'green' }, null, 'reported, CI green'],
  [
    'merged later',
    { pr: 4, end: 'ciStalled', prState: 'merged' },
    null,
    'merged, CI never settled',
  ],
  ['closed meanwhile', { assignedPr: 4, end: 'prClosed' }, null, 'closed'],
  ['cut off by a restart', { end: 'restarted' }, null, 'cutOff'],
  ['merged after a restart', { pr: 4, end: 'restarted', prState: 'merged' }, null, 'merged'],
  ['no spec', { end: 'specDropped' }, WORKING, 'specDropped'],
])('a row tells how far it is: %s', (_, entry, live, expected) => {
  const [row] = rowsOf([entry], live)
  expect([row?.state, row?.ci, row?.ai].filter(Boolean).join(', ')).toBe(expected)
})

test('the ledger reads unfinished first, newest first, and names what is waited for', () => {
  const after: LedgerDep[] = [
    { kind: 'pr', pr: 7, state: 'merged' },
    { kind: 'pr', pr: 8, state: 'open' },
    { kind: 'entry', entryId: 'e0', label: 'theme' },
  ]
  const waiting = { memberId: '', memberTitle: 'docs', wait: 'deps', after } as const
  const rows = rowsOf([
    { startedAt: 1, pr: 41, end: 'green' },
    { startedAt: 2 },
    { startedAt: 3, ...waiting },
  ])
  expect(ledgerText(rows).split('\n')).toEqual([
    "Vantrel's assignment ledger (unfinished first, newest first):",
    '  -  waiting (#8, theme (#41))  -  -  -  docs: Build it',
    '  member-1  working  -  -  -  theme: Build it',
    '  member-1  reported  #41  CI green  -  theme: Build it',
  ])
  expect(ledgerText([])).toBe('')
})

test('what a restart cut off is over once its member has had something else to do', () => {
  const rows = rowsOf([
    { startedAt: 1, end: 'restarted' },
    { startedAt: 2, end: 'restarted' },
  ])
  expect(rows.map(({ state }) => state)).toEqual(['cutOff', 'stopped'])
})

test('what waits for an assignment goes along with what its member does next', () => {
  const dep: LedgerDep = { kind: 'entry', entryId: 'e0', label: 'theme' }
  const steps: Partial<TeamLedgerEntry>[] = [
    { end: 'noPr' },
    { startedAt: 2, stoppedAt: 3, assignment: 'Try again' },
    { startedAt: 2, pr: 9, assignment: 'Now with a switch for the dark mode\nand tests' },
  ]
  const seen = (count: number, last: Partial<TeamLedgerEntry> = {}, isThere = true) => {
    const entries = steps.slice(0, count).map((step, index) => {
      const isLast = index === count - 1
      return testEntry({ id: `e${index}`, ...step, ...(isLast && last) })
    })
    const byId = new Map(entries.map(entry => [entry.id, entry]))
    return [depLabel(dep, byId), depVerdict(dep, byId, () => isThere)]
  }
  const stalled = 'theme (no PR; awaiting follow-up)'
  expect(seen(1)).toEqual([stalled, 'waits'])
  expect(seen(1, { end: 'prUnknown' })[0]).toBe('theme (PR not confirmed; awaiting follow-up)')
  expect(seen(1, {}, false)).toEqual([stalled, 'memberGone'])
  const followed = 'theme → follow-up "Now with a switch for the dark…" (#9)'
  expect(seen(3, {}, false)).toEqual([followed, 'waits'])
  expect(seen(3, { prState: 'merged' })[1]).toBe('done')
  expect(seen(3, { prState: 'closed' })[1]).toBe('closed')
  expect(seen(0)).toEqual(['theme', 'missing'])
})

test('an outcome reaches all that made or awaited the pull request, in its repository only', () => {
  const after: LedgerDep[] = [{ kind: 'pr', pr: 12, state: 'open' }]
  const entry = testEntry({ assignedPr: 12, after })
  expect(patchPr(entry, '/api', 12, 'merged')).toMatchObject({
    prState: 'merged',
    after: [{ state: 'merged' }],
  })
  expect(patchPr(entry, '/web', 12, 'merged')).toBe(entry)
  expect(patchPr(entry, '/api', 1, 'merged')).toBe(entry)
})

test('an assignment is known by its first line', () => {
  expect(assignmentLine(' \n Build it \nnow')).toBe('Build it')
  expect(assignmentLine('x'.repeat(81))).toBe(`${'x'.repeat(80)}…`)
})
