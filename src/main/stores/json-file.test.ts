import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { JsonFile } from './json-file'

let folder: string
let path: string
const read = (name = 'ledger.json') => readFileSync(join(folder, name), 'utf8')

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'vantrel-json-'))
  path = join(folder, 'ledger.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

test('a read error that passes does not cost the file', async () => {
  mkdirSync(path)
  const loading = new JsonFile(path).load()
  setTimeout(() => {
    rmSync(path, { recursive: true })
    writeFileSync(path, '{"rows": [1]}')
  }, 300)
  expect(await loading).toEqual({ value: { rows: [1] }, intact: true })
  expect(readdirSync(folder)).toEqual(['ledger.json'])
})

test('a file saved by an editor that marks the encoding is whole', async () => {
  writeFileSync(path, '\uFEFF{"rows": [1]}')
  expect(await new JsonFile(path).load()).toEqual({ value: { rows: [1] }, intact: true })
})

test.each(['{"rows": [1', 'null', ''])('%j is set aside, and missed until replaced', async text => {
  writeFileSync(path, text)
  const file = new JsonFile(path)
  expect(await file.load()).toEqual({ value: undefined, intact: false })
  expect(read('ledger.json.corrupt')).toBe(text)
  expect(await new JsonFile(path).load()).toMatchObject({ intact: false })
  await file.write({ rows: [] })
  expect(await new JsonFile(path).load()).toEqual({ value: { rows: [] }, intact: true })
})

test('the log says what was set aside, and nothing of what it held', async () => {
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {})
  writeFileSync(path, 'token-1234')
  await new JsonFile(path).load()
  const said = log.mock.calls.join('\n')
  log.mockRestore()
  expect(said).toContain(path)
  expect(said).not.toContain('token')
})

test('a missing file is empty and stays missing', async () => {
  expect(await new JsonFile(path).load()).toEqual({ value: undefined, intact: true })
  expect(existsSync(path)).toBe(false)
})

test('a damaged file that cannot be set aside is not written over either', async () => {
  writeFileSync(path, 'damaged')
  mkdirSync(`${path}.corrupt`)
  const file = new JsonFile(path)
  await file.load()
  await expect(file.write({})).rejects.toThrow()
  expect(read()).toBe('damaged')
  rmSync(`${path}.corrupt`, { recursive: true })
  await file.write({})
  expect(read('ledger.json.corrupt')).toBe('damaged')
})

test('a failed write leaves the old file, no rest, and lets the next one through', async () => {
  const file = new JsonFile(path)
  await file.write({ rows: [1] })
  const hidden = join(folder, 'hidden')
  renameSync(path, hidden)
  mkdirSync(join(path, 'in the way'), { recursive: true })
  const failed = file.write({ rows: [2] })
  await expect(failed).rejects.toThrow()
  expect(readdirSync(folder)).toEqual(['hidden', 'ledger.json'])
  rmSync(path, { recursive: true })
  await file.write({ rows: [3] })
  expect(JSON.parse(read())).toEqual({ rows: [3] })
})

test('writes land in their order with what was there when they were asked for', async () => {
  const file = new JsonFile(path, 0o600)
  const rows: number[] = []
  const writes = [1, 2, 3].map(row => {
    rows.push(row)
    return file.write({ rows }).then(() => read())
  })
  const last = (await Promise.all(writes)).at(-1)
  expect(last).toBe('{\n  "rows": [\n    1,\n    2,\n    3\n  ]\n}')
  expect(statSync(path).mode & 0o777).toBe(0o600)
})

test('a write waits for what it builds on, and for other work that came before it', async () => {
  const file = new JsonFile(path)
  const one = file.write({ rows: [1] })
  const two = file.write({ rows: [2] }, one)
  const seen = file.queue(async () => {
    const found = read()
    rmSync(path)
    return found
  })
  await Promise.all([two, file.write({ rows: [3] })])
  expect(JSON.parse(await seen)).toEqual({ rows: [2] })
  expect(JSON.parse(read())).toEqual({ rows: [3] })
})
