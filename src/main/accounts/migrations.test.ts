import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { AccountStore } from './account-store'
import { migrateLegacyBedrock } from './migrate-bedrock'
import { migrateProfiles } from './migrate-profiles'

let state: string
beforeEach(() => {
  state = mkdtempSync(join(tmpdir(), 'migrate-'))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => rmSync(state, { recursive: true }))

const at = (...parts: string[]) => join(state, ...parts)
const read = (path: string) => readFileSync(at(path), 'utf8')
function write(path: string, text = path) {
  mkdirSync(dirname(at(path)), { recursive: true })
  writeFileSync(at(path), text)
}

describe('the folders of the former profiles', () => {
  const ledger = (...rows: object[]) =>
    write('profiles.json', JSON.stringify({ profiles: [...rows, { id: 'none' }, { id: 3 }] }))

  test('give their conversations to the user’s own folder and go', async () => {
    ledger(
      { id: 'a', configDir: at('profiles/a') },
      { id: 'own', configDir: at('own') },
      { id: 'gone', configDir: at('profiles/gone') },
    )
    write('profiles/a/projects/p/1.jsonl')
    write('profiles/a/sessions/s')
    write('profiles/a/.claude.json')
    write('own/projects/p/2.jsonl')
    expect(await migrateProfiles(state, at('own'))).toEqual(['a/projects', 'a/sessions'])
    expect(read('own/projects/p/1.jsonl')).toBe('profiles/a/projects/p/1.jsonl')
    expect(existsSync(at('own/.claude.json'))).toBe(false)
    expect([existsSync(at('profiles')), existsSync(at('profiles.json'))]).toEqual([false, false])
    expect(await migrateProfiles(state, at('own'))).toEqual([])
  })

  test('stay when a conversation found its name taken', async () => {
    ledger({ id: 'a', configDir: at('profiles/a') })
    write('profiles/a/projects/p/1.jsonl', 'theirs')
    write('own/projects/p/1.jsonl', 'mine')
    expect(await migrateProfiles(state, at('own'))).toEqual([])
    expect(read('own/projects/p/1.jsonl')).toBe('mine')
    expect(read('profiles/a/projects/p/1.jsonl')).toBe('theirs')
    expect(existsSync(at('profiles.json'))).toBe(false)
  })

  test('stay when one of them cannot be looked into', async () => {
    ledger({ id: 'a', configDir: at('profiles/a') })
    write('profiles/a/projects/p/1.jsonl')
    // A link that leads to itself fails like a disk that doesn't answer.
    symlinkSync('sessions', at('profiles/a/sessions'))
    expect(await migrateProfiles(state, at('own'))).toEqual(['a/projects'])
    expect([existsSync(at('profiles/a')), existsSync(at('profiles.json'))]).toEqual([true, true])
  })

  test('stay when their list cannot be read, or one of them is the user’s own folder', async () => {
    write('profiles/a/projects/p/1.jsonl')
    write('profiles.json', '{')
    await migrateProfiles(state, at('own'))
    ledger({ id: 'a', configDir: at('profiles/a') })
    symlinkSync(at('profiles/a'), at('linked'))
    for (const target of ['profiles/a', 'profiles', 'linked']) {
      expect(await migrateProfiles(state, at(target))).toEqual([])
    }
    expect(existsSync(at('profiles/a/projects/p/1.jsonl'))).toBe(true)
    // A similar name is another folder.
    expect(await migrateProfiles(state, at('profiles-old'))).toEqual(['a/projects'])
  })
})

test('the former Bedrock switch becomes one account, with all its variables', async () => {
  const accounts = new AccountStore(at('accounts.json'))
  let legacy = { enabled: true, profile: ' my.team ', region: ' eu-west-1 ', env: { PIN: 'x' } }
  const clear = vi.fn(() => {
    legacy = { enabled: false, profile: '', region: '', env: { PIN: '' } }
  })
  expect(await migrateLegacyBedrock({ legacy, accounts, clear })).toBe('bedrock-my-team')
  expect(accounts.list()[1]).toEqual({
    id: 'bedrock-my-team',
    kind: 'bedrock',
    profile: 'my.team',
    region: 'eu-west-1',
    env: { PIN: 'x' },
  })
  expect(accounts.fallback().id).toBe('default')
  expect(await migrateLegacyBedrock({ legacy, accounts, clear })).toBe(null)
  expect(clear).toHaveBeenCalledTimes(1)
  legacy = { enabled: true, profile: 'my.team', region: '', env: { PIN: '' } }
  expect(await migrateLegacyBedrock({ legacy, accounts, clear })).toBe(null)
  expect(clear).toHaveBeenCalledTimes(2)
  expect(accounts.list()).toHaveLength(2)
})

test('a Bedrock switch that cannot be saved as an account stays on', async () => {
  write('file')
  const accounts = new AccountStore(at('file/accounts.json'))
  const clear = vi.fn()
  const legacy = { enabled: true, profile: 'p', region: '', env: {} }
  expect(await migrateLegacyBedrock({ legacy, accounts, clear })).toBe(null)
  expect(clear).not.toHaveBeenCalled()
  expect(accounts.list()).toHaveLength(1)
})
