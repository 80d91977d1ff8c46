import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { ensureAccountDir, linkSharedConfig } from './config-dir'

test('an account shares the settings of the user, never the login, and nothing there is replaced', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'config-dir-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const [own, account] = [join(folder, 'own'), join(folder, 'deep/account')]
  mkdirSync(join(own, 'skills'), { recursive: true })
  for (const name of ['CLAUDE.md', 'settings.json', '.claude.json']) {
    writeFileSync(join(own, name), 'shared')
  }
  mkdirSync(account, { recursive: true })
  writeFileSync(join(account, 'settings.json'), 'mine')

  expect(await ensureAccountDir(account, own)).toEqual(['CLAUDE.md', 'skills'])
  expect(readFileSync(join(account, 'settings.json'), 'utf8')).toBe('mine')
  expect(existsSync(join(account, '.claude.json'))).toBe(false)

  // A link whose target is gone for a while is still the right link.
  rmSync(join(own, 'CLAUDE.md'))
  mkdirSync(join(own, 'hooks'))
  expect(await ensureAccountDir(account, own)).toEqual(['hooks'])
  expect(lstatSync(join(account, 'CLAUDE.md')).isSymbolicLink()).toBe(true)
  expect(await linkSharedConfig(own, `${own}/`)).toEqual([])
})
