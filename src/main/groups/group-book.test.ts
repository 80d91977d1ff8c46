import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setLocale } from '../../shared/i18n'
import { normalizeRecord, type SessionRecord } from '../../shared/session/record'
import { GroupStore } from '../stores/group-store'
import { GroupBook } from './group-book'

let folder: string
let store: GroupStore
let book: GroupBook<{ record: SessionRecord }>
let sessions: Map<string, { record: SessionRecord }>
let saved: string[]
const groupOf = (id: string) => sessions.get(id)?.record.groupId
const start = async (groups: unknown[], members: Record<string, string | null>) => {
  writeFileSync(join(folder, 'groups.json'), JSON.stringify({ groups }))
  await store.load()
  for (const [id, groupId] of Object.entries(members)) {
    const repoPath = id.startsWith('other') ? '/other' : '/repo'
    sessions.set(id, { record: normalizeRecord({ id, repoPath, groupId }) })
  }
}

beforeEach(() => {
  setLocale('en')
  folder = mkdtempSync(join(tmpdir(), 'vantrel-groups-'))
  store = new GroupStore(join(folder, 'groups.json'))
  sessions = new Map()
  saved = []
  book = new GroupBook(
    {
      get: id => sessions.get(id),
      all: () => [...sessions.values()],
      save: async record => void saved.push(record.id),
      publish: () => {},
    },
    store,
  )
})
afterEach(() => rmSync(folder, { recursive: true }))

const plain = { id: 'g', name: 'Plain' }
const team = { id: 't', name: 'Team', managerId: 'boss' }
const empty = { id: 'e', name: 'Empty' }

test('at start whatever points nowhere is cleaned in both directions', async () => {
  await start([plain, { ...team, managerId: 'gone' }, empty], { a: 'g', b: 't', c: 'lost' })
  await book.repair(true)
  expect([groupOf('c'), saved]).toEqual([null, ['c']])
  expect(store.ids()).toEqual(['g', 't'])
  expect(store.managerOf('t')).toBeNull()
})

test('a damaged session ledger costs no group and no manager', async () => {
  await start([plain, team], {})
  await book.repair(false)
  expect(store.ids()).toEqual(['g', 't'])
  expect(store.managerOf('t')).toBe('boss')
})

test('grouping takes two free sessions of one clone', async () => {
  await start([plain], { a: null, b: null, grouped: 'g', other: null })
  const tries: [string, string[], string][] = [
    [' ', ['a', 'b'], 'Enter a name'],
    ['New', ['a', 'a'], 'At least two sessions are needed'],
    ['New', ['a', 'nobody'], 'Session not found'],
    ['New', ['a', 'grouped'], 'It is already in a group'],
    ['New', ['a', 'other'], 'Sessions from different repositories cannot be grouped'],
  ]
  for (const [name, ids, reason] of tries) {
    expect(await book.createGroup(name, ids)).toEqual({ ok: false, reason })
  }
  // The button pressed twice.
  const both = await Promise.all([1, 2].map(() => book.createGroup(' New ', ['a', 'a', 'b'])))
  expect(both).toEqual([{ ok: true }, { ok: false, reason: 'It is already in a group' }])
  expect(store.ids().map(id => store.nameOf(id))).toEqual(['Plain', 'New'])
  expect(groupOf('a')).toBe(groupOf('b'))
})

test('only the manager changes who is in a team', async () => {
  await start([team], { boss: 't', member: 't', free: null })
  const reason = 'Only the manager can add members to a team'
  expect(await book.joinGroup('free', 't')).toEqual({ ok: false, reason })
  expect(book.joinRejection('t', '/repo', { asMember: true })).toBeNull()
  expect(book.joinRejection('t', '/other', { asMember: true })).toContain('different repositories')
  await book.leaveGroup('member')
  expect(groupOf('member')).toBe('t')
  await book.leaveGroup('boss', { team: true })
  expect([groupOf('boss'), store.managerOf('t')]).toEqual([null, null])
})

test('a group ends with its last member', async () => {
  await start([plain], { a: 'g' })
  expect(await book.renameGroup('g', ' ')).toMatchObject({ reason: 'Enter a name' })
  expect(await book.renameGroup('nobody', 'x')).toMatchObject({ reason: 'Group not found' })
  expect(await book.renameGroup('g', 'Better')).toEqual({ ok: true })
  await book.leaveGroup('a')
  expect(store.ids()).toEqual([])
})
