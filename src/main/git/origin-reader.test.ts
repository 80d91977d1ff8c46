import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { repoKeyFromOrigin } from '../../shared/git/origin-key'
import { createOriginReader } from './origin-reader'
import { git, makeTestRepo } from './test-repo'

test.each([
  ['https://host.example/Owner/Repo.git', 'owner/repo'],
  ['git@host.example:Owner/Repo.git', 'owner/repo'],
  ['ssh://git@host.example:2222/owner/repo/', 'owner/repo'],
  ['https://host.example/group/sub/repo.git\n', 'sub/repo'],
  ['https://host.example/repo', null],
  ['/srv/git/owner/repo.git', null],
  ['host.example:owner/repo', null],
  ['', null],
])('%j belongs to %j', (url, key) => {
  expect(repoKeyFromOrigin(url)).toBe(key)
})

test('an answer is remembered, a failure is not', async () => {
  const repo = makeTestRepo()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const originKeyOf = createOriginReader()
  const late = join(repo.folder, 'late')
  expect(await originKeyOf(late)).toBeNull()
  expect(warn).toHaveBeenCalledOnce()
  git(repo.folder, 'clone', '--quiet', repo.repo, late)
  git(late, 'remote', 'set-url', 'origin', 'git@host.example:owner/late.git')
  expect(await originKeyOf(late)).toBe('owner/late')

  git(repo.repo, 'remote', 'remove', 'origin')
  expect(await originKeyOf(repo.repo)).toBeNull()
  rmSync(repo.repo, { recursive: true })
  expect(await originKeyOf(repo.repo)).toBeNull()
  expect(warn).toHaveBeenCalledOnce()
  repo.dispose()
})

test('a late git is no missing origin', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'late-git-'))
  const late = `[ -e "${folder}/asked" ] || { touch "${folder}/asked"; exec sleep 30; }`
  const script = `#!/bin/sh\n${late}\necho git@host.example:owner/busy.git\n`
  writeFileSync(join(folder, 'git'), script, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
  expect(await createOriginReader()(folder)).toBe('owner/busy')
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})
