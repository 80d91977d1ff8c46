import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { takeLock } from './instance-lock'

let dir: string
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), 'lock-'))
})
afterEach(() => rmSync(dir, { recursive: true, force: true }))

test('of many starts at once, after a holder was killed, one gets the lock', async () => {
  // The holder's file names a process and a port that are gone.
  writeFileSync(join(dir, 'lock-4'), JSON.stringify({ pid: 2 ** 30, port: 1, token: 'gone' }))
  let told = 0
  const starts = Array.from({ length: 12 }, () => takeLock(dir, () => told++))
  expect((await Promise.all(starts)).filter(Boolean)).toHaveLength(1)
  expect(await takeLock(dir, () => {})).toBe(false)
  await expect.poll(() => told).toBeGreaterThanOrEqual(1)
})

test('a damaged lock file holds nobody out', async () => {
  writeFileSync(join(dir, 'lock-1'), '{"pid":')
  expect(await takeLock(dir, () => {})).toBe(true)
})
