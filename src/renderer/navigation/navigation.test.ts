import { beforeEach, describe, expect, test, vi } from 'vitest'
import { eventually } from '../../../test/wait'
import { makeCard } from '../../../test/window/cards'
import { FakeQuorl } from '../../../test/window/fake-quorl'
import type { CardData } from '../../shared/session/card'
import { initialState } from '../store/app-state'
import { isPeeking, shownCard } from '../store/shown-card'
import { Store } from '../store/store'
import { Navigation } from './navigation'

let fake: FakeQuorl
let store: Store
let navigation: Navigation

const state = () => store.getState()
const calls = () => fake.calls.map(call => call.name)
const list = (...cards: Partial<CardData>[]) =>
  store.dispatch({ type: 'cards', cards: cards.map(makeCard) })
const ids = (count: number) => Array.from({ length: count }, (_, i) => `s${i}`)

beforeEach(() => {
  fake = new FakeQuorl()
  vi.stubGlobal('window', { quorl: fake.api })
  store = new Store()
  navigation = new Navigation({ store, takeHistory: () => null })
  return navigation.start()
})

test.each<[CardData['state'], string[]]>([
  ['dormant', ['resume', 'markSeen', 'getDiff', 'getCommits']],
  ['exited', ['resume', 'markSeen', 'getDiff', 'getCommits']],
  ['running', ['markSeen', 'getDiff', 'getCommits']],
  ['pending', ['markSeen']],
])('opening a session that is %s', (now, expected) => {
  list({ sessionId: 'a', state: now })
  navigation.open('a')
  expect(calls()).toEqual(['historyPacked', 'getSlashCommands', 'getPending', ...expected])
  expect(shownCard(state())?.sessionId).toBe('a')
})

test('a session that is gone, or on its way out, isn’t opened', () => {
  list({ sessionId: 'a', removing: true })
  navigation.open('a')
  navigation.open('b')
  expect(state().focusedId).toBeNull()
  expect(calls()).toEqual([])
})

test('opening a session closes the dialog for a new one for good', () => {
  list({ sessionId: 'a' })
  store.dispatch({ type: 'picking', open: true })
  navigation.open('a')
  navigation.back()
  expect(state().picking).toBe(false)
})

test('back leaves the session first, then its folder', () => {
  list({ sessionId: 'a', groupId: 'g', groupName: 'G' })
  store.dispatch({ type: 'openFolder', key: 'g' })
  navigation.open('a')
  navigation.back()
  expect(state()).toMatchObject({ focusedId: null, openFolder: 'g' })
  navigation.back()
  expect(state().openFolder).toBeNull()
})

test('a session just started opens once its card is there, and only once', () => {
  navigation.openWhenListed('a')
  list({ sessionId: 'b' })
  expect(state().focusedId).toBeNull()
  list({ sessionId: 'a' }, { sessionId: 'b' })
  expect(state().focusedId).toBe('a')
  navigation.back()
  list({ sessionId: 'a', elapsedMin: 1 }, { sessionId: 'b' })
  expect(state().focusedId).toBeNull()
})

describe('conversations near at hand', () => {
  test('ten are kept; the opened one and one with a branch always are', () => {
    list(...ids(13).map(sessionId => ({ sessionId })))
    navigation.open('s0')
    const branch = { events: [], state: 'idle', forkedAtTurn: 0, error: null } as const
    store.dispatch({ type: 'subOpened', id: 's0', result: { ...branch, events: [] } })
    for (const id of ids(12).slice(1)) navigation.open(id)
    expect(Object.keys(state().sessions)).toEqual(['s0', ...ids(12).slice(3)])
    expect(Object.keys(state().viewMemos)).toEqual(['s1', 's2'])
  })

  test('a history that could not be read is said, and tried again at the next opening', async () => {
    const refuse = () => Promise.reject(new Error('EIO'))
    fake.answer({ historyPacked: refuse, historyEvents: refuse })
    list({ sessionId: 'a' })
    navigation.open('a')
    await eventually(() => expect(state().sessions.a).toMatchObject({ unreadable: 'EIO' }))
    navigation.back()
    fake.answer({ historyPacked: new TextEncoder().encode('[{"kind":"init"}]') })
    navigation.open('a')
    const read = { unreadable: null, events: { length: 1 } }
    await eventually(() => expect(state().sessions.a).toMatchObject(read))
  })

  test('nothing is kept of a session whose card is gone', () => {
    list({ sessionId: 'a' }, { sessionId: 'b' })
    navigation.open('a')
    list({ sessionId: 'b' })
    expect(state()).toMatchObject({ sessions: {}, viewMemos: {}, focusedId: null })
    fake.calls.length = 0
    list({ sessionId: 'a' }, { sessionId: 'b' })
    navigation.open('a')
    expect(calls()).toContain('historyPacked')
  })
})

describe('looking at sessions in passing', () => {
  test('wakes nothing and marks nothing as seen, until one is opened', () => {
    list({ sessionId: 'a' }, { sessionId: 'b', state: 'dormant' })
    navigation.peek(null)
    expect(state().focusedId).toBeNull()
    navigation.open('a')
    fake.calls.length = 0
    navigation.peek('b')
    expect(shownCard(state())?.sessionId).toBe('b')
    expect(isPeeking(state())).toBe(true)
    expect(calls()).toEqual(['historyPacked', 'getSlashCommands', 'getPending'])
    navigation.peek(null)
    expect(shownCard(state())?.sessionId).toBe('a')
    expect(isPeeking(state())).toBe(false)
    navigation.open('b')
    expect(isPeeking(state())).toBe(false)
    expect(calls().slice(3)).toEqual(['resume', 'markSeen', 'getDiff', 'getCommits'])
  })

  test('holds four conversations beside the opened ones', () => {
    list(...ids(7).map(sessionId => ({ sessionId })))
    navigation.open('s0')
    for (const id of ids(7).slice(1)) navigation.peek(id)
    expect(Object.keys(state().sessions)).toEqual(['s0', 's3', 's4', 's5', 's6'])
  })

  test('reads nothing of those that the user only hurries past', () => {
    list(...ids(4).map(sessionId => ({ sessionId })))
    navigation.open('s0')
    fake.calls.length = 0
    navigation.peek('s1', true)
    navigation.peek('s2', true)
    expect(shownCard(state())?.sessionId).toBe('s2')
    expect(calls()).toEqual([])
    navigation.peek('s2')
    expect(Object.keys(state().sessions)).toEqual(['s0', 's2'])
  })
})

describe('the rooms of the new layout', () => {
  const team = { groupId: 'g', groupName: 'G' }
  const cards = [
    { sessionId: 'a' },
    { sessionId: 'lead', teamRole: 'manager' as const, ...team },
    { sessionId: 'm', teamRole: 'member' as const, ...team },
  ]

  beforeEach(() => {
    store = new Store({ ...initialState, nextUi: true })
    navigation = new Navigation({ store, takeHistory: () => null })
    list(...cards)
  })

  test('each comes back with what was last shown in it', () => {
    navigation.open('a')
    navigation.open('m')
    expect(state().room).toBe('team')
    navigation.switchRoom('sessions')
    expect(state()).toMatchObject({ room: 'sessions', focusedId: 'a' })
    navigation.back()
    navigation.switchRoom('team')
    expect(state().focusedId).toBe('m')
    navigation.switchRoom('sessions')
    expect(state()).toMatchObject({ room: 'sessions', focusedId: null })
    list({ sessionId: 'a' })
    navigation.switchRoom('team')
    // The next team is started there.
    expect(state()).toMatchObject({ room: 'team', focusedId: null })
  })

  test('a member lies behind its manager, and that behind the list', () => {
    navigation.open('m')
    navigation.back()
    expect(state().focusedId).toBe('lead')
    navigation.back()
    expect(state()).toMatchObject({ room: 'team', focusedId: null })
  })
})
