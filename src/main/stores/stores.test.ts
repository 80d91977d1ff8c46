import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { setLocale } from '../../shared/i18n'
import type { TeamLedgerEntry } from '../../shared/team/ledger-entry'
import type { MemberRunRecord } from '../../shared/team/member-run'
import type { PrWatch } from '../../shared/team/pr-watch'
import { EventLog } from '../session/event-log'
import { toasts } from '../shell/toast-bus'
import { GroupStore } from './group-store'
import { MemberRunStore } from './member-run-store'
import { PrWatchStore } from './pr-watch-store'
import { RepoKeyStore } from './repo-key-store'
import { RepoSetupStore } from './repo-setup-store'
import { TeamLedgerStore } from './team-ledger-store'
import { TrashStore } from './trash-store'

let folder: string
let path: string
const stored = () => JSON.parse(readFileSync(path, 'utf8'))
const put = (value: unknown) => writeFileSync(path, JSON.stringify(value))
/** Every write fails from now on. */
const block = () => {
  rmSync(path, { force: true })
  mkdirSync(join(path, 'in the way'), { recursive: true })
}

beforeEach(() => {
  setLocale('en')
  folder = mkdtempSync(join(tmpdir(), 'vantrel-stores-'))
  path = join(folder, 'file.json')
})
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

describe('groups', () => {
  test('are read trimmed, blank ones dropped, and written without an empty manager', async () => {
    const rows = [{ id: 'a', name: ' One ', managerId: '' }, { id: 'b', name: ' ' }, { name: 'c' }]
    put({ groups: rows })
    const store = new GroupStore(path)
    await store.load()
    expect(store.ids()).toEqual(['a'])
    expect(await store.rename('a', ' ')).toBe('missing')
    expect(await store.setManager('a', null)).toBe('ok')
    await store.retain(new Set(['a']))
    expect(stored().groups).toEqual(rows)
    expect(await store.setManager('a', 's')).toBe('ok')
    const id = await store.create('One')
    expect(stored().groups).toEqual([
      { id: 'a', name: 'One', managerId: 's' },
      { id, name: 'One' },
    ])
  })

  test('that cannot be written stay as they were, and the user hears why once', async () => {
    const store = new GroupStore(path)
    const id = await store.create('Old')
    block()
    const toast = vi.spyOn(toasts, 'show').mockImplementation(() => {})
    expect(await store.rename(id, 'New')).toBe('failed')
    expect(store.nameOf(id)).toBe('Old')
    expect(toast).toHaveBeenCalledExactlyOnceWith(
      expect.stringMatching(/^Could not save the group name \(.+\)$/),
      expect.any(Error),
    )
    await expect(store.create('Another')).rejects.toThrow()
    await expect(store.revive('r', 'Another')).rejects.toThrow()
    expect(store.ids()).toEqual([id])
  })
})

test('a trash row that lacks a field is not shown but stays in the file; an unusable bundle goes alone', async () => {
  const row = (id: string, more = {}) => ({
    record: { id, repoPath: '/r' },
    trashedAt: '2026-01-01',
    heading: '',
    branch: null,
    purgeBranch: null,
    ...more,
  })
  const bundle = { id: 'x', groupId: 'g', name: 'G', managerId: null }
  const lame = { ...bundle, managerId: undefined }
  put({
    entries: [row('a', { bundle }), row('b', { bundle: lame }), row('c', { branch: undefined })],
  })
  const store = new TrashStore(path)
  await store.load()
  expect(store.all().map(entry => [entry.record.id, entry.bundle])).toEqual([
    ['a', bundle],
    ['b', undefined],
  ])
  await store.add(store.get('a')!)
  expect(stored().entries.map((entry: { record: { id: string } }) => entry.record.id)).toEqual([
    'b',
    'a',
    'c',
  ])
})

describe('member runs', () => {
  test.each([
    [{ phase: 'reviewing' }, { phase: 'working', pr: null }],
    [
      { phase: 'ci', pr: 4 },
      { phase: 'ci', pr: 4 },
    ],
    [{ phase: 'done' }, null],
    [{ memberId: '' }, null],
    [{ plan: { kind: 'odd', skills: { fix: '/f' } } }, { plan: { kind: 'feature', label: '' } }],
  ])('with %j read as %j', async (change, expected) => {
    put({ runs: [{ memberId: 'm', phase: 'working', ...change }] })
    const store = new MemberRunStore(path)
    await store.load()
    expect(store.all()).toMatchObject(expected === null ? [] : [expected])
  })

  test('keep what is usable of each AI review', async () => {
    const outcome = { fixed: 1, reasoned: 0, left: 0, unknown: 0 }
    const aiCycles = [
      { result: { kind: 'skipped', reason: 'r' }, outcome, limitRetry: null },
      { result: { kind: 'posted', head: 'h' } },
      {
        result: { kind: 'posted', head: 'h', threadIds: ['t', 1], missed: ['nobody'] },
        delivered: true,
        outcome,
        limitRetry: 'soon',
      },
      { result: { kind: 'none', head: 'h', missed: ['design', 'nobody'] }, outcome: {} },
    ]
    put({ runs: [{ memberId: 'm', phase: 'working', aiCycles }] })
    const store = new MemberRunStore(path)
    await store.load()
    expect(store.all()[0]?.aiCycles).toEqual([
      { result: { kind: 'skipped', reason: 'r' }, delivered: false, limitRetry: null },
      { result: { kind: 'posted', head: 'h', threadIds: ['t'] }, delivered: true, outcome },
      { result: { kind: 'none', head: 'h', missed: ['design'] }, delivered: false },
    ])
  })

  test('go on from memory when they cannot be written', async () => {
    const store = new MemberRunStore(path)
    put({ runs: [{ memberId: 'm', phase: 'working' }] })
    await store.load()
    block()
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    await store.put({ ...store.all()[0]!, phase: 'approval' })
    expect(store.all()[0]?.phase).toBe('approval')
    expect(warn).toHaveBeenCalledOnce()
  })
})

test('watched pull requests come back, one for each number of a repository', async () => {
  const row = { repoPath: '/r', pr: 7, base: 'main', groupId: 'g', memberId: 'm' }
  const odd = [{ ...row, pr: 0 }, { ...row, base: '' }, null]
  put({ watches: [{ ...row, mergeable: 'UNKNOWN', seen: ['a', 1] }, ...odd] })
  const store = new PrWatchStore(path)
  await store.load()
  expect(store.all()).toEqual([{ ...row, mergeable: null, seen: ['a'] }])
  const [watch] = store.all()
  await store.put({ ...watch!, mergeable: 'CONFLICTING', seen: null })
  await store.put({ ...watch!, repoPath: '/other' })
  await store.remove('/other', 7)
  expect(stored()).toEqual({ watches: [{ ...row, mergeable: 'CONFLICTING', seen: null }] })
})

test.each([
  ['the ledger', () => new TeamLedgerStore(path).put({ id: 'a' } as TeamLedgerEntry)],
  ['a run', () => new MemberRunStore(path).put({ memberId: 'm' } as MemberRunRecord)],
  ['a watch', () => new PrWatchStore(path).put({ repoPath: '/r', pr: 7 } as PrWatch)],
])('%s is written behind the letter that told of it', async (_, write) => {
  const log = join(folder, 'session', 'events.jsonl')
  const text = 'Done. '.repeat(4_000_000)
  void new EventLog(log).append({ kind: 'notice', text })
  await write()
  expect(existsSync(log) && statSync(log).size).toBeGreaterThan(text.length)
})

test('a run goes once the ledger knows how it ended', async () => {
  put({ runs: [{ memberId: 'm', phase: 'working' }] })
  const store = new MemberRunStore(path)
  await store.load()
  const ledger = join(folder, 'ledger.json')
  const assignment = 'Build it. '.repeat(2_000_000)
  void new TeamLedgerStore(ledger).put({ id: 'a', assignment } as TeamLedgerEntry)
  await store.remove('m')
  expect(existsSync(ledger)).toBe(true)
})

test('assignments of earlier versions are filled, odd ones dropped', async () => {
  const texts = { groupId: 'g', repoPath: '/r', memberId: 'm', memberTitle: '', assignment: 'do' }
  const numbers = { startedAt: 1, ciFixes: 0, pr: null, aiLeft: null, reportedAt: 2 }
  const old = { ...texts, ...numbers, stoppedAt: null, grill: true, ci: 'red', ai: [], end: null }
  const row = { ...old, id: 'a', prState: null, extra: 1 }
  const odd = [
    { end: 'merged' },
    { after: [{ kind: 'pr', pr: '3', state: null }] },
    { ai: [{ kind: 'posted' }] },
    { pending: { title: 't', text: 't' } },
  ]
  put({ entries: [row, ...odd.map((change, index) => ({ ...row, id: `${index}`, ...change }))] })
  const store = new TeamLedgerStore(path)
  await store.load()
  const later = { opened: true, after: [], wait: null, pending: null, assignedPr: null }
  expect(store.all()).toEqual([{ ...row, ...later }])
  await store.remove(['unknown'])
  expect(stored().entries).toHaveLength(5)
})

test('repository setups are cleaned, emptied ones go, a failed write changes nothing', async () => {
  put({ repos: { '/a': { files: [' x ', 'x', '', 3], commands: 'y' }, '/b': { files: [] } } })
  const store = new RepoSetupStore(path)
  await store.load()
  expect(store.get('/a')).toEqual({ files: ['x'], commands: [] })
  expect(store.get('/b')).toEqual({ files: [], commands: [] })
  await store.set('/c', { files: [], commands: ['make'] })
  await store.set('/a', { files: [' '], commands: [] })
  expect(stored().repos).toEqual({ '/c': { files: [], commands: ['make'] } })
  block()
  await expect(store.set('/c', { files: [], commands: [] })).rejects.toThrow()
  expect(store.get('/c').commands).toEqual(['make'])
})

describe('settings by repository', () => {
  test('forget a value everywhere, or nowhere when that cannot be written', async () => {
    put({ repos: { 'o/a': 'one', 'o/b': '', 'o/c': 4, 'o/d': 'one', 'o/e': 'two' } })
    const store = new RepoKeyStore(path)
    await store.load()
    await store.forget('nobody')
    expect(Object.keys(stored().repos)).toHaveLength(5)
    expect(store.keysFor('one')).toEqual(['o/a', 'o/d'])
    await store.set('o/e', '')
    expect(stored().repos).toEqual({ 'o/a': 'one', 'o/d': 'one' })
    block()
    await expect(store.forget('one')).rejects.toThrow()
    await expect(store.set('o/a', 'three')).rejects.toThrow()
    await expect(store.set('o/x', 'three')).rejects.toThrow()
    expect(store.entries()).toEqual({ 'o/a': 'one', 'o/d': 'one' })
  })

  test('a failed write does not take back a later one', async () => {
    const store = new RepoKeyStore(path)
    block()
    const first = store.set('k', 'first')
    const second = store.set('k', 'second').catch(() => {})
    await expect(first).rejects.toThrow()
    expect(store.get('k')).toBe('second')
    await second
  })
})
