import { beforeEach, expect, test } from 'vitest'
import { GrowingList } from '../growing-list'
import { setLocale, t } from '../i18n'
import type { CardData, TaskCard } from './card'
import type { RecordedEvent, SessionEvent } from './events'
import { handoffBlock } from './handoff'
import { isStaleBranch, quoteForMain, toSubMark } from './sub-session'

beforeEach(() => setLocale('en'))

test('a branch is stale once the session finished a real turn behind it', () => {
  const turn = (numTurns: number | null, seq: number): RecordedEvent => ({
    seq,
    event: { kind: 'result', numTurns } as SessionEvent,
  })
  const rows = GrowingList.of([turn(3, 0), turn(0, 1)])
  expect(isStaleBranch(rows, 1)).toBe(false)
  expect(isStaleBranch(rows.append([turn(null, 2)]), 1)).toBe(true)
  expect(isStaleBranch(rows, -1)).toBe(false)
})

test('a reply is quoted with its source in the first line', () => {
  expect(quoteForMain('One\n\nTwo')).toBe('> (From the sub-session) One\n>\n> Two\n\n')
})

test('a branch is marked only while it is out of sight', () => {
  expect(toSubMark({ state: 'running', unread: 2, visible: true })).toBeNull()
  expect(toSubMark({ state: 'running', unread: 2, visible: false })).toBe('running')
  expect(toSubMark({ state: 'waiting_input', unread: 2, visible: false })).toBe('unread')
  expect(toSubMark({ state: 'waiting_input', unread: 0, visible: false })).toBeNull()
})

const task = (kind: 'bash' | 'agent'): TaskCard => ({
  id: 't',
  type: `local_${kind}`,
  description: 'npm run dev',
  startedAt: null,
})

test.each<[string, Partial<CardData>, () => string | null]>([
  ['at rest', {}, () => null],
  ['with an open question', { question: 'Where?' }, () => t.session.handoff.asked],
  [
    'with a server left running',
    { state: 'background', backgroundTasks: [task('bash')] },
    () => null,
  ],
  [
    'with an agent at work',
    { state: 'background', backgroundTasks: [task('agent')] },
    () => t.session.handoff.notIdle,
  ],
  ['handing over', { state: 'running', handingOff: true }, () => t.session.handoff.busy],
])('a session %s may or may not hand over', (_, more, reason) => {
  expect(handoffBlock({ state: 'waiting_input', ...more } as CardData)).toBe(reason())
})
