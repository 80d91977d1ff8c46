import { expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import type { CardData } from './card'
import { answersQuestion, hasComposer, holdsWords, shownActivity } from './screen-rules'
import type { Activity } from './snapshot'
import { type TabKey, tabMarkOf } from './tabs'

const ASKED = { awaitingPermission: true } as const

test.each<[Partial<CardData>, boolean]>([
  [{}, true],
  [{ state: 'running' }, true],
  [{ state: 'running', ...ASKED }, true],
  [{ state: 'starting' }, true],
  [{ settingUp: true }, true],
  [{ routing: true }, true],
  [{ state: 'dormant' }, true],
  [{ state: 'exited' }, false],
  [{ preparing: true }, false],
  [{ handingOff: true }, false],
])('%j: has a composer: %s', (card, has) => {
  expect(hasComposer(makeCard(card))).toBe(has)
})

test('words answer the question of an open turn, unless they are held', () => {
  const asked = makeCard({ state: 'waiting_permission', ...ASKED })
  expect(answersQuestion(asked, false)).toBe(true)
  expect(answersQuestion(asked, true)).toBe(false)
  expect(answersQuestion({ ...asked, state: 'waiting_input' }, false)).toBe(false)
})

test.each<[string, Partial<CardData>, boolean | null, boolean]>([
  ['nothing held', {}, null, false],
  ['what the session holds', { pendingCount: 1 }, null, true],
  // Sent, and not taken before the application ended.
  ['what was only sent', { pendingCount: 1, sentCount: 1 }, null, false],
  // Run from the list, say: left on, the switch would go on holding what is written.
  ['what it has taken', { state: 'running', pendingCount: 0 }, null, false],
  ['a session that never ran', { state: 'pending' }, false, true],
  ['the user’s own choice', {}, true, true],
  ['the same, with something held', { pendingCount: 1 }, false, false],
])('the switch for holding goes by %s', (_, card, chosen, holds) => {
  expect(holdsWords(makeCard(card), chosen)).toBe(holds)
})

const TOOL: Activity = { kind: 'tool', label: 'make' }
const TASK = { id: '1', type: 'local_bash', description: 'npm run dev', startedAt: null }

test.each<[Partial<CardData>, Activity | null, Activity['kind'] | undefined]>([
  [{ state: 'starting' }, TOOL, 'starting'],
  [{ state: 'running' }, TOOL, 'tool'],
  [{ state: 'running' }, null, 'thinking'],
  [{ state: 'background', backgroundTasks: [TASK] }, TOOL, 'background'],
  [{ state: 'background', settingUp: true }, null, undefined],
  [{ settingUp: true, routing: true }, TOOL, 'setup'],
  [{ routing: true }, null, 'routing'],
  // The events may end in the middle of a turn.
  [{}, TOOL, undefined],
])('%j with %j shows %s', (card, told, kind) => {
  expect(shownActivity(makeCard(card), told)?.kind).toBe(kind)
})

test('what runs beside the turn hides what was not read yet', () => {
  const card = makeCard({ backgroundTasks: [TASK], parallelUnread: 2 })
  const markOf = (more: Partial<CardData>) =>
    tabMarkOf('parallel', { card: { ...card, ...more }, tab: 'chat', changeCount: 0 })
  expect(markOf({})).toEqual({ kind: 'count', name: 'running', n: 1 })
  expect(markOf({ backgroundTasks: [] })).toEqual({ kind: 'count', name: 'unread', n: 2 })
})

test('a question is told on the tab of the conversation, unless it is in sight', () => {
  const card = makeCard({ awaitingPermission: true })
  const markOn = (tab: TabKey | null) => tabMarkOf('chat', { card, tab, changeCount: 0 })
  expect([markOn('changes'), markOn('chat'), markOn(null)]).toEqual([
    { kind: 'you' },
    null,
    { kind: 'you' },
  ])
})
