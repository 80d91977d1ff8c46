import { beforeAll, expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import { setLocale } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { cardClass, stateColor, stateLabel } from './card-face'

beforeAll(() => setLocale('en'))

const held = {
  stopReason: { kind: 'rate_limit', resetsAt: null },
  limitResumeAt: new Date(2026, 11, 30, 21).getTime(),
} as const
const task = (type: string) => ({
  backgroundTasks: [{ id: 'a', type, description: 'x', startedAt: 0 }],
})
const ci = (verdict: 'pending' | 'red') => ({ ci: { pr: 6, verdict, failed: ['lint'] } })
const asked = { question: 'Which?' }

test.each<[string, Partial<CardData>, string, string, string]>([
  ['at rest', {}, 'Waiting for input', '--text-muted', 'card neutral'],
  ['news', { unseenTurns: 1 }, 'Waiting for input', '--state-waiting', 'card waiting'],
  [
    'removed',
    { removing: true, ...asked },
    'Waiting for input',
    '--state-waiting',
    'card neutral removing',
  ],
  [
    'a member with a question to its manager',
    { state: 'dormant', teamRole: 'member', teamWaits: 'manager' },
    'Handed to the manager',
    '--text-muted',
    'card neutral',
  ],
  ['held box', { state: 'pending' }, 'Pending', '--state-pending', 'card pending'],
  [
    'box that is filled',
    { state: 'pending', preparing: true },
    'Handing off',
    '--state-pending',
    'card pending preparing',
  ],
  [
    'limit',
    held,
    'Usage limit · resumes automatically at 12/30 21:00',
    '--text-muted',
    'card neutral',
  ],
  [
    'a manager that lost its connection',
    { ...held, stopReason: { kind: 'api_error' }, teamHold: 'manager' },
    'Connection error · tries again at 12/30 21:00',
    '--text-muted',
    'card neutral',
  ],
  [
    'a member that is reviewed beside its checks',
    { carrying: true, reviewing: true, ...ci('pending') },
    'Reviewing the PR',
    '--text-muted',
    'card neutral',
  ],
  [
    'a member whose checks run',
    { carrying: true, ...ci('pending') },
    'Waiting for CI',
    '--text-muted',
    'card neutral',
  ],
  [
    'limit and a question',
    { ...held, ...asked },
    'Waiting for input',
    '--state-waiting',
    'card waiting',
  ],
  [
    'limit, and a side branch at work',
    { ...held, subRunning: true },
    'Running',
    '--state-aside',
    'card running aside',
  ],
  [
    'a server left on',
    { state: 'background', ...task('local_bash') },
    'In background',
    '--state-running',
    'card ember',
  ],
  [
    'a sub-agent',
    { state: 'background', ...task('local_agent') },
    'Running in background',
    '--state-running',
    'card running',
  ],
  ['only a summary', { summarizing: true }, 'Waiting for input', '--text-muted', 'card neutral'],
  [
    'spec page',
    { state: 'dormant', formatting: true },
    'Running',
    '--state-aside',
    'card running aside',
  ],
  [
    'a run after a restart',
    { state: 'dormant', autopilot: { issue: 1, phase: 'ci' } },
    'Waiting for CI',
    '--text-muted',
    'card neutral',
  ],
  [
    'the run before the hold',
    { autopilot: { issue: 1, phase: 'merging' }, ciHold: true, ...ci('pending') },
    'Merging',
    '--text-muted',
    'card neutral',
  ],
  [
    'CI',
    { ciHold: true, ...ci('pending'), teamHold: 'member' },
    'Waiting for CI',
    '--text-muted',
    'card neutral',
  ],
  [
    'CI is over',
    { ciHold: true, ...ci('red'), teamHold: 'member' },
    'Handed to the manager',
    '--text-muted',
    'card neutral',
  ],
  ['manager', { teamHold: 'manager' }, 'Waiting for members', '--text-muted', 'card neutral'],
  [
    'mail',
    { mailSend: 1, teamHold: 'manager' },
    'Waiting for input',
    '--state-waiting',
    'card waiting',
  ],
])('%s: word, colour and surface', (_, fields, label, color, className) => {
  const card = makeCard(fields)
  expect([stateLabel(card), stateColor(card), cardClass(card)]).toEqual([label, color, className])
})
