import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { publish } from './publish'

const FEED = 'https://updates.example/vantrel/arm64'

/** A packed application, and a `ditto` that ends like this after it has begun to write the zip. */
function packed(status: number): string {
  const root = mkdtempSync(join(tmpdir(), 'publish-'))
  const folder = join(root, 'arm64')
  mkdirSync(join(folder, 'Vantrel.app/Contents'), { recursive: true })
  const ditto = `#!/bin/sh\nfor zip; do :; done\necho zip > "$zip"\nexit ${status}\n`
  writeFileSync(join(root, 'ditto'), ditto, { mode: 0o755 })
  vi.stubEnv('PATH', `${root}:${process.env.PATH}`)
  return folder
}

test('the folder holds what the web server needs, and nothing else', async () => {
  const folder = packed(0)
  await publish(folder, FEED, '1.2.3')
  expect(readdirSync(folder).sort()).toEqual(['Vantrel-1.2.3.zip', 'releases.json'])
  const { currentRelease, releases } = JSON.parse(
    readFileSync(join(folder, 'releases.json'), 'utf8'),
  )
  expect(releases).toMatchObject([
    { version: currentRelease, updateTo: { name: '1.2.3', url: `${FEED}/Vantrel-1.2.3.zip` } },
  ])
  expect(releases[0].updateTo.pub_date).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/)
})

test('a zip that failed looks like none', async () => {
  const folder = packed(1)
  await expect(publish(folder, FEED, '1.2.3')).rejects.toThrow('ditto')
  expect(readdirSync(folder)).toEqual(['Vantrel.app'])
})
