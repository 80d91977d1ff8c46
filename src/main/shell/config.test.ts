import {
  chmodSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setLocale } from '../../shared/i18n'
import { fromParsed } from '../../shared/shell/config'
import { openConfig } from './config'
import { toasts } from './toast-bus'

let folder: string
let path: string
const toast = vi.spyOn(toasts, 'show').mockImplementation(() => {})
const onDisk = () => JSON.parse(readFileSync(path, 'utf8'))

beforeEach(() => {
  setLocale('en')
  folder = mkdtempSync(join(tmpdir(), 'vantrel-config-'))
  path = join(folder, 'config.json')
})
afterEach(() => {
  rmSync(folder, { recursive: true })
  toast.mockClear()
})

test('a change keeps what was edited by hand meanwhile, and drops unknown keys', () => {
  const config = openConfig(path)
  writeFileSync(path, '{"bedrock": {"env": {"TOKEN": "s", "A-B": "x", "N": 1}}, "other": 1}')
  config.persist(() => ({ theme: 'classic' }))
  expect(onDisk()).toMatchObject({ theme: 'classic', bedrock: { env: { TOKEN: 's', N: '1' } } })
  expect(Object.keys(onDisk())).toEqual(Object.keys(fromParsed(null)))
  expect(readFileSync(path, 'utf8')).toMatch(/^\{\n {2}"aiDigest": true,\n[\s\S]*\n\}\n$/)
  expect(config.current().theme).toBe('classic')
})

test('a file that may hold tokens stays as private as it was, and behind its link', () => {
  const target = join(folder, 'dotfiles.json')
  symlinkSync('dotfiles.json', path)
  const config = openConfig(path)
  config.persist(() => ({ nextUi: true }))
  expect(statSync(target).mode & 0o777).toBe(0o600)
  chmodSync(target, 0o640)
  config.persist(() => ({ nextUi: false }))
  expect(statSync(target).mode & 0o777).toBe(0o640)
  expect(lstatSync(path).isSymbolicLink()).toBe(true)
  expect(readdirSync(folder)).toEqual(['config.json', 'dotfiles.json'])
})

test('a file that is no JSON is never written over', () => {
  writeFileSync(path, '{"theme": "paper",}')
  const config = openConfig(path)
  config.persist(() => ({ theme: 'classic' }))
  expect(readFileSync(path, 'utf8')).toBe('{"theme": "paper",}')
  expect(config.current().theme).toBe('vantrel')
  expect(toast).toHaveBeenCalledWith(expect.stringContaining(`${path} is not valid JSON`))
})

test('a file that cannot be read is not replaced by defaults', () => {
  writeFileSync(path, '{"theme": "classic"}')
  const config = openConfig(path)
  rmSync(path)
  mkdirSync(path)
  config.persist(() => ({ nextUi: true }))
  expect(config.current()).toMatchObject({ theme: 'classic', nextUi: false })
  expect(statSync(path).isDirectory()).toBe(true)
  expect(toast).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^Could not save settings \(EISDIR/),
    expect.any(Error),
  )
})

test.each<[unknown, unknown]>([
  [
    { aiDigest: 'no', nextUi: 'true' },
    { aiDigest: true, nextUi: false },
  ],
  [
    { sounds: { done: '', attention: 'Ping', stopped: 'quorl-stopped' } },
    { sounds: { done: 'vantrel-done', attention: 'Ping', stopped: 'vantrel-stopped' } },
  ],
  [
    { defaultModel: '', locale: 'fr' },
    { defaultModel: 'opus', locale: null },
  ],
  [{ models: [{ label: 'x' }, { value: 'v' }] }, { models: [{ value: 'v', label: 'v' }] }],
  [
    { slashCommands: { '/a': [{ name: '' }], '/b': [{ name: 'x' }] } },
    { slashCommands: { '/b': [{ name: 'x' }] } },
  ],
  [{ repoTabOrder: ['a', '', 'a', 3, 'b'] }, { repoTabOrder: ['a', 'b'] }],
  [
    { trashRetention: 5, theme: 'pink' },
    { trashRetention: null, theme: 'vantrel' },
  ],
  [{ bedrock: { enabled: 'yes', region: ' eu ' } }, { bedrock: { enabled: false, region: 'eu' } }],
  [['a list'], { confirmQuit: true }],
])('%j reads as %j', (stored, expected) => {
  expect(fromParsed(stored)).toMatchObject(expected as object)
})

test('what a killed run left of its writing goes at the next start', () => {
  const target = join(folder, 'dotfiles.json')
  symlinkSync('dotfiles.json', path)
  writeFileSync(target, '{}')
  writeFileSync(`${target}.tmp.4711`, '{"bedrock": {"env": {"TOKEN": "s"')
  openConfig(path)
  expect(readdirSync(folder).sort()).toEqual(['config.json', 'dotfiles.json'])
})
