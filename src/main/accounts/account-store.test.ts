import {
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Account } from '../../shared/accounts/accounts'
import { t } from '../../shared/i18n'
import { collectToasts } from '../session/test-kit'
import { AccountStore } from './account-store'

let folder: string
let path: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'accounts-'))
  path = join(folder, 'accounts.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

const login = (id: string): Account => ({ id, kind: 'login', configDir: `/${id}` })
const quiet = () => {
  for (const method of ['warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {})
  }
}
const stored = () => JSON.parse(readFileSync(path, 'utf8'))
const opened = async (content?: unknown) => {
  if (content !== undefined) writeFileSync(path, JSON.stringify(content))
  const store = new AccountStore(path)
  await store.load()
  return store
}

test('a ledger edited by hand loses only its bad rows', async () => {
  const store = await opened({
    defaultId: 'gone',
    accounts: [
      null,
      { id: '', kind: 'login' },
      { id: 'default', kind: 'login' },
      { id: 'x', kind: 'other' },
      { id: 'a', kind: 'login', configDir: '' },
      { id: 'b', kind: 'bedrock', profile: ' work ', env: { A: '1', B: 2, C: {} }, note: 'x' },
    ],
  })
  expect(store.list()).toEqual([
    { id: 'default', kind: 'login', configDir: null },
    { id: 'a', kind: 'login', configDir: null },
    { id: 'b', kind: 'bedrock', profile: 'work', region: '', env: { A: '1' } },
  ])
  expect(store.fallback().id).toBe('default')
  await store.add(login('a'))
  expect(stored().defaultId).toBe('gone')
  expect(store.list().map(({ id }) => id)).toEqual(['default', 'b', 'a'])
  await store.setDefault('b')
  expect(store.fallback().id).toBe('b')
  await store.setDefault('default')
  expect(Object.keys(stored())).toEqual(['accounts'])
  // What the user wrote with a slip waits there to be mended.
  expect(stored().accounts).toContainEqual({ id: 'x', kind: 'other' })
  expect(statSync(path).mode & 0o777).toBe(0o600)
})

test('a file that cannot be read is set aside, and the user is told where', async () => {
  quiet()
  const toasts = collectToasts()
  writeFileSync(path, '{"accounts": [')
  const store = await opened()
  expect(store.list()).toHaveLength(1)
  expect(readFileSync(`${path}.corrupt`, 'utf8')).toBe('{"accounts": [')
  expect(toasts).toEqual([t.session.fileSetAside(path, 'accounts.json.corrupt')])
  vi.restoreAllMocks()
})

test('what is written into the file while the application runs survives its next change', async () => {
  quiet()
  const work: Account = { id: 'w', kind: 'bedrock', profile: 'work', region: '', env: {} }
  const store = await opened({ accounts: [work, login('a')] })
  const edited = { ...work, env: { ANTHROPIC_MODEL: 'x' } }
  writeFileSync(path, JSON.stringify({ accounts: [edited, login('a'), login('b')] }))
  await Promise.all([store.setDefault('w'), store.add(login('c')), store.remove('c')])
  await store.remove('a')
  expect(stored()).toEqual({ defaultId: 'w', accounts: [edited, login('b')] })
  // Saved with a comma too many, it isn't written over either, and costs none of the rows before.
  writeFileSync(path, '{"accounts": [{},]}')
  await store.add({ ...work, region: 'eu-west-1' })
  expect(stored().accounts).toEqual([login('b'), { ...work, region: 'eu-west-1' }])
  expect(readFileSync(`${path}.corrupt`, 'utf8')).toBe('{"accounts": [{},]}')
  vi.restoreAllMocks()
})

test('a read error that passes costs nothing of what the user wrote meanwhile', async () => {
  const store = await opened({ accounts: [login('a')] })
  const hidden = join(folder, 'hidden')
  writeFileSync(hidden, JSON.stringify({ accounts: [login('a'), login('b')] }))
  rmSync(path)
  symlinkSync(path, path)
  await expect(store.add(login('c'))).rejects.toThrow('ELOOP')
  renameSync(hidden, path)
  await store.add(login('c'))
  expect(stored().accounts).toEqual([login('a'), login('b'), login('c')])
})

test('a change that cannot be saved did not happen', async () => {
  const store = await opened({ accounts: [login('a')] })
  rmSync(folder, { recursive: true })
  writeFileSync(folder, 'in the way')
  await expect(store.setDefault('a')).rejects.toThrow()
  const changes = [store.remove('a'), store.add(login('b'))]
  for (const change of changes) await expect(change).rejects.toThrow()
  expect(store.list().map(({ id }) => id)).toEqual(['default', 'a'])
  expect(store.fallback().id).toBe('default')
})
