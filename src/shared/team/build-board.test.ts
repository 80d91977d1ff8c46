import { beforeEach, describe, expect, test } from 'vitest'
import type { PrStage } from '../github/pr-stage'
import { setLocale } from '../i18n'
import { type BoardInput, toWorkBoard, withoutSettledRefs } from './build-board'
import type { TeamLedgerEntry } from './ledger-entry'
import type { MemberPhase } from './member-run'
import { testEntry } from './test-entry'
import { WORK_COLUMNS } from './work-board'
import { type AiRow, evidenceOf, readAiRows } from './work-status'

beforeEach(() => setLocale('en'))

const NOW = new Date('2026-12-30T13:00:00').getTime()
const MINUTE = 60_000

const stage = (more: Partial<PrStage> = {}): PrStage => ({
  draft: false,
  review: null,
  approvals: 0,
  required: null,
  reviewers: 0,
  closes: [],
  ci: null,
  ...more,
})

const row = (more: Partial<AiRow>): AiRow => ({
  title: 'The letter',
  ref: null,
  status: 'humanToSend',
  who: null,
  where: null,
  next: 'Send it',
  since: null,
  due: null,
  evidence: null,
  ...more,
})

const LIVE = { phase: 'working', reviewing: false, stopped: false } as const

/** Every member is there and works, unless told otherwise. */
function board(entries: Partial<TeamLedgerEntry>[], more: Partial<BoardInput> = {}) {
  return toWorkBoard({
    entries: entries.map((entry, index) =>
      testEntry({ id: `e${index}`, startedAt: NOW - 60 * MINUTE + index, ...entry }),
    ),
    memberOf: () => ({ title: 'theme', live: LIVE }),
    branchPrs: new Map(),
    stages: new Map(),
    rows: [],
    now: NOW,
    ...more,
  })
}

/** The cards as "column state: next step". */
function cardsOf({ columns }: ReturnType<typeof board>): string[] {
  return WORK_COLUMNS.flatMap(name =>
    columns[name].map(({ state, next }) => `${name} ${state}: ${next}`),
  )
}

const green = { end: 'green', pr: 41, reportedAt: NOW } as const
const gone = { memberOf: () => null }
const halted = (phase: MemberPhase) => ({
  memberOf: () => ({ title: 'theme', live: { phase, reviewing: false, stopped: true } }),
})

describe('an assignment stands where its next move is', () => {
  test.each<[string, Partial<TeamLedgerEntry>, Partial<BoardInput>, string[]]>([
    ['works', {}, {}, ['progress working: A member is implementing']],
    [
      'asks what only the person can answer',
      {},
      { memberOf: () => ({ title: 'theme', live: { ...LIVE, asks: true } }) },
      ['turn decide: Answer the member'],
    ],
    [
      'waits for a usage limit to reset',
      {},
      { memberOf: () => ({ title: 'theme', live: { ...LIVE, later: 'Resumes at 8/12 06:09' } }) },
      ['waiting queued: Resumes at 8/12 06:09'],
    ],
    [
      'the person stopped',
      {},
      halted('working'),
      ['turn stopped: Decide the next step (needs instructions)'],
    ],
    [
      'has a spec to be read, though its member was stopped',
      {},
      halted('approval'),
      ['review approval: The manager is reading the spec'],
    ],
    [
      'lost its run',
      {},
      { memberOf: () => ({ title: 'theme', live: null }) },
      ["turn stopped: The member's run was cut off"],
    ],
    [
      'is being set up',
      { opened: false },
      { memberOf: () => ({ title: 'theme', live: null }) },
      ['waiting queued: Starting a member'],
    ],
    ['lost its member', {}, gone, []],
    [
      'waits for others',
      { memberId: '', wait: 'deps', after: [{ kind: 'pr', pr: 12, state: 'open' }] },
      gone,
      ['waiting queued: Starts after #12 merges'],
    ],
    ['ended red', { end: 'red', pr: 41 }, {}, ['turn stopped: Reported with CI still red']],
    [
      'ended red, and its member is gone',
      { end: 'red', pr: 41 },
      gone,
      ['turn stopped: Reported with CI still red'],
    ],
    [
      'ended without a pull request that its removed member could mend',
      { end: 'restarted' },
      gone,
      [],
    ],
    ['is green', green, {}, ['turn merge: Decide whether to merge']],
    [
      'was green, and turned red after a change that the person asked for',
      { ...green, ci: 'red' },
      {},
      ['turn decide: Decide the next step (needs instructions)'],
    ],
    [
      'was red, until somebody ran its checks again on GitHub',
      { ...green, ci: 'red' },
      { stages: new Map([[41, stage({ ci: 'green' })]]) },
      ['turn merge: Decide whether to merge'],
    ],
    [
      'is green, and a draft',
      green,
      { stages: new Map([[41, stage({ draft: true })]]) },
      ['turn decide: Decide whether to mark it ready'],
    ],
    [
      'waits for reviewers',
      green,
      { stages: new Map([[41, stage({ review: 'required', reviewers: 2 })]]) },
      ['review humanReview: Waiting on human approvals'],
    ],
    [
      'has nobody who could review it',
      green,
      { stages: new Map([[41, stage({ review: 'required' })]]) },
      ['turn decide: Add a reviewer'],
    ],
    ['was merged today', { ...green, prState: 'merged' }, gone, ['done merged: ']],
    [
      'was merged yesterday',
      { ...green, prState: 'merged', reportedAt: NOW - 14 * 60 * MINUTE },
      gone,
      [],
    ],
    ['ended its spec', { end: 'specDropped' }, {}, []],
  ])('that %s', (_, entry, more, expected) => {
    expect(cardsOf(board([entry], more))).toEqual(expected)
  })
})

test('of a member’s older assignments only open pull requests of their own are left', () => {
  const older = { end: 'green', pr: 40 } as const
  expect(cardsOf(board([older, { pr: 41 }]))).toHaveLength(2)
  expect(cardsOf(board([older, { pr: 40 }]))).toHaveLength(1)
  expect(cardsOf(board([{ end: 'red', pr: 40 }, { pr: 41 }]))).toHaveLength(1)
  expect(cardsOf(board([older, { end: 'prUnknown' }]))).toEqual([
    'turn stopped: Could not check for a PR · Partial changes may be on #40',
  ])
})

describe('what the conversation tells', () => {
  test('corrects the card it is about, by member, pull request or the issue that one closes', () => {
    const stages = new Map([[41, stage({ closes: [7] })]])
    const told = (ref: AiRow['ref'], status: AiRow['status'] = 'external') =>
      board([{ pr: 41 }], { stages, rows: [row({ ref, status, who: 'Ada', where: 'Slack' })] })
    for (const ref of [
      { kind: 'pr', id: '#41' },
      { kind: 'pr', id: '7' },
      { kind: 'member', id: 'member-1' },
    ] as const) {
      const [card] = told(ref).columns.waiting
      expect(card).toMatchObject({ title: 'theme', pr: 41, who: 'Ada · Slack', fromTalk: true })
    }
    // How members get on is the ledger's to say.
    expect(cardsOf(told({ kind: 'pr', id: '41' }, 'blocked'))).toEqual([
      'progress working: A member is implementing',
    ])
  })

  test('becomes a card of its own, unless it tells of a member’s work', () => {
    const rows = [
      row({ evidence: 'the letter to the bank' }),
      row({ status: 'working', who: 'Member (theme)' }),
      // Read before the language was changed.
      row({ status: 'blocked', who: '配下（theme）' }),
      row({ status: 'working', who: null, title: 'Plan' }),
    ]
    const { columns } = board([], { rows })
    expect(columns.turn).toMatchObject([
      { who: 'You', target: { kind: 'talk', text: 'the letter to the bank' } },
    ])
    expect(columns.progress.map(({ title }) => title)).toEqual(['Plan'])
  })

  test('asks for nothing once its pull request is merged, unless it was said afterwards', () => {
    const refs = ['41', 'member-1'].map(
      (id, index) => ({ kind: index ? 'member' : 'pr', id }) as const,
    )
    const rows = refs.map(ref => row({ ref, status: 'humanDecision', next: 'Merge it?' }))
    const merged = { ...green, prState: 'merged' } as const
    const asked = 'turn decide: Merge it?'
    expect(cardsOf(board([green], { rows }))).toEqual([asked])
    expect(cardsOf(board([merged], { rows }))).toEqual(['done merged: '])
    // The member goes on with something else.
    expect(cardsOf(board([merged, {}], { rows }))).toEqual([asked, 'done merged: '])
    const later = withoutSettledRefs(rows, [testEntry(merged)])
    expect(cardsOf(board([merged], { rows: later }))).toEqual([asked, asked, 'done merged: '])
  })

  test('is read row by row, with the words it rests on', () => {
    const exchanges = [
      {
        who: 'human',
        ask: 'Ask Ada',
        reply: 'ok\n\n| Who | What |\n**Done.** merged #41 and asked the reviewer to look again',
      },
    ] as const
    const good = { title: ' A ', next: 'B', status: 'external', ref: { kind: 'x', id: '1' } }
    expect(
      readAiRows(
        [{ ...good, evidenceTurn: 1, who: ' ' }, { ...good, title: ' ' }, 7],
        [...exchanges],
      ),
    ).toEqual([
      row({
        title: 'A',
        next: 'B',
        status: 'external',
        evidence: 'Done. merged #41 and asked the reviewer',
      }),
    ])
    expect(evidenceOf([...exchanges], 2)).toBeNull()
    expect(readAiRows({ rows: [] }, [])).toEqual([])
  })
})

test('the oldest call comes first, what stopped before it, and five of the done ones are shown', () => {
  const at = (minutes: number) => ({
    startedAt: NOW - minutes * MINUTE,
    reportedAt: NOW - minutes * MINUTE,
  })
  const many = board([
    { memberId: 'a', ...green, pr: 1, ...at(5) },
    { memberId: 'b', ...green, pr: 2, ...at(50) },
    { memberId: 'c', end: 'red', pr: 3, ...at(1) },
    ...[1, 2, 3, 4, 5, 6, 7].map(n => ({
      memberId: `d${n}`,
      ...green,
      pr: n + 10,
      prState: 'merged' as const,
      ...at(n),
    })),
  ])
  expect(many.columns.turn.map(({ pr }) => pr)).toEqual([3, 2, 1])
  expect(many.columns.done.map(({ pr }) => pr)).toEqual([11, 12, 13, 14, 15])
  expect(many.doneMore).toBe(2)
})
