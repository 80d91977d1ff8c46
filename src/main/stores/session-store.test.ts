import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { normalizeRecord } from '../../shared/session/record'
import { JsonFile } from './json-file'
import { SessionStore } from './session-store'

let folder: string
let path: string
let store: SessionStore
const record = (id: string, more = {}) => normalizeRecord({ id, name: id, ...more })
const ids = () =>
  JSON.parse(readFileSync(path, 'utf8')).sessions.map((row: { id: string }) => row.id)

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'vantrel-sessions-'))
  path = join(folder, 'sessions.json')
  store = new SessionStore(path)
  await Promise.all(['a', 'b', 'c'].map(id => store.upsert(record(id))))
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a read error in the middle of the run fails the write and costs no session', async () => {
  const hidden = join(folder, 'hidden')
  renameSync(path, hidden)
  mkdirSync(path)
  await expect(store.upsert(record('d'))).rejects.toThrow('EISDIR')
  await expect(store.remove('a')).rejects.toThrow('EISDIR')
  rmSync(path, { recursive: true })
  renameSync(hidden, path)
  await store.remove('a')
  expect(ids()).toEqual(['b', 'c'])
  expect(store.loadedIntact).toBe(true)
})

test('a file damaged in the middle of the run costs no session, also when a write fails', async () => {
  writeFileSync(path, '{"sessions": [')
  mkdirSync(`${path}.corrupt`)
  await expect(store.upsert(record('d'))).rejects.toThrow()
  rmSync(`${path}.corrupt`, { recursive: true })
  await store.upsert(record('d'))
  expect(ids()).toEqual(['a', 'b', 'c', 'd'])
  expect(readFileSync(`${path}.corrupt`, 'utf8')).toBe('{"sessions": [')
  expect(store.loadedIntact).toBe(false)
})

test('rows and fields edited by hand survive the next write', async () => {
  const stored = JSON.parse(readFileSync(path, 'utf8'))
  stored.sessions[1].chrome = true
  stored.sessions.push({ id: 'by hand' })
  writeFileSync(path, JSON.stringify(stored))
  await store.upsert(record('a', { title: 'new' }))
  expect(ids()).toEqual(['a', 'b', 'c', 'by hand'])
  const [a, b] = await new SessionStore(path).load()
  expect(a).toMatchObject({ title: 'new' })
  expect(b).toMatchObject({ chrome: true })
})

test('changes that wait for one another go to the disk in one, before anybody is told', async () => {
  const replace = vi.spyOn(JsonFile.prototype, 'replace')
  const first = store.remove('a')
  await vi.waitFor(() => expect(replace).toHaveBeenCalled(), { interval: 1 })
  const titles = ['b', 'c', 'd', 'e'].map(async id => {
    await store.upsert(record(id, { title: 'new' }))
    return readFileSync(path, 'utf8').match(/"title": "new"/g)?.length
  })
  await first
  expect(await Promise.all(titles)).toEqual([4, 4, 4, 4])
  expect(ids()).toEqual(['b', 'c', 'd', 'e'])
  expect(replace).toHaveBeenCalledTimes(2)
  replace.mockRestore()
})

test('something else than a list is replaced, not set aside', async () => {
  writeFileSync(path, '{"sessions": {}}')
  expect(await store.load()).toEqual([])
  await store.upsert(record('d'))
  expect(ids()).toEqual(['d'])
  expect(store.loadedIntact).toBe(true)
})
