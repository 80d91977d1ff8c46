import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { listAwsProfiles, parseIni } from './aws-profiles'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'aws-'))
  vi.stubEnv('AWS_CONFIG_FILE', join(folder, 'config'))
  vi.stubEnv('AWS_SHARED_CREDENTIALS_FILE', join(folder, 'credentials'))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test('only the profiles of a config file count, and only their own regions', () => {
  const text = `region = nowhere
[default]
region=us-east-1
[profile  work ] # ours
region = eu-west-1 ; near
s3 =
  region = us-west-2
[sso-session corp]
region = ap-northeast-1
[profile ]
[profile open
region = us-west-1
[profile last]\r
region = eu-north-1\r`
  expect(parseIni(text, 'config')).toEqual([
    { name: 'default', region: 'us-east-1' },
    { name: 'work', region: 'eu-west-1' },
    { name: 'last', region: 'eu-north-1' },
  ])
  expect(parseIni('[profile x]\n[y]', 'credentials').map(({ name }) => name)).toEqual([
    'profile x',
    'y',
  ])
})

test('both files make one list, where the config file decides the region', async () => {
  writeFileSync(join(folder, 'config'), '[profile b]\nregion=new\n[profile a]\n')
  writeFileSync(join(folder, 'credentials'), '[a]\nregion=kept\n[b]\nregion=old\n[c]\n')
  expect(await listAwsProfiles()).toEqual({
    profiles: [
      { name: 'a', region: 'kept' },
      { name: 'b', region: 'new' },
      { name: 'c', region: '' },
    ],
    error: null,
  })
})

test('a file that cannot be read is named, a missing one is not', async () => {
  mkdirSync(join(folder, 'config'))
  const { profiles, error } = await listAwsProfiles()
  expect(profiles).toEqual([])
  expect(error).toMatch(`${join(folder, 'config')}: `)
  expect(error).not.toMatch('credentials')
})
