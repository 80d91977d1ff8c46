import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setLocale } from '../../shared/i18n'
import { carryTranscript } from './carry-transcript'
import { transcriptPathOf } from './transcript-path'

const CWD = '/nowhere/me/.vantrel/my_app'
const USUAL = '-nowhere-me--vantrel-my-app'
const OTHER = '-nowhere-me--vantrel-my_app'

let folder: string
beforeEach(() => {
  setLocale('en')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  folder = mkdtempSync(join(tmpdir(), 'carry-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

const carry = (from: string, to: string) =>
  carryTranscript({
    fromDir: join(folder, from),
    toDir: join(folder, to),
    cwd: CWD,
    claudeSessionId: 'id',
  })
const fileOf = (account: string, project = USUAL) =>
  join(folder, account, 'projects', project, 'id.jsonl')
const read = (account: string, project?: string) => readFileSync(fileOf(account, project), 'utf8')
function say(account: string, text: string, { at = 0, project = USUAL } = {}) {
  const file = fileOf(account, project)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, text)
  utimesSync(file, at, at)
}

test('a session that comes back to an account brings along what it said elsewhere', async () => {
  say('a', '1\n')
  expect(await carry('a', 'b')).toEqual({ ok: true })
  say('b', '1\n2\n')
  expect(await carry('b', 'a')).toEqual({ ok: true })
  expect(read('a')).toBe('1\n2\n')
  // An older record doesn't roll the newer one back.
  say('a', '1\n2\n3\n')
  expect(await carry('b', 'a')).toEqual({ ok: true })
  expect(read('a')).toBe('1\n2\n3\n')
  expect(readdirSync(dirname(fileOf('a')))).toEqual(['id.jsonl'])
})

test.each([
  ['here', { a: 5, b: 9 }, 'b'],
  ['there', { a: 9, b: 5 }, 'a'],
])('of two records that went apart the one written last goes on, %s', async (_, at, winner) => {
  const texts: Record<string, string> = { a: '1\nfrom a\n', b: '1\nfrom b\n' }
  say('a', texts.a!, { at: at.a })
  say('b', texts.b!, { at: at.b })
  expect(await carry('a', 'b')).toEqual({ ok: true })
  expect(read('b')).toBe(texts[winner])
  const [kept, ...others] = readdirSync(dirname(fileOf('b'))).filter(name => name !== 'id.jsonl')
  expect(others).toEqual([])
  expect(kept).not.toMatch(/\.jsonl$/)
  expect(readFileSync(join(dirname(fileOf('b')), kept!), 'utf8')).toBe(
    texts[winner === 'a' ? 'b' : 'a'],
  )
})

test('the folder of a project is found whatever it is named, and copied under the same', async () => {
  expect(transcriptPathOf(join(folder, 'a'), CWD, 'id')).toBe(fileOf('a'))
  say('a', 'old\n', { project: OTHER })
  expect(transcriptPathOf(join(folder, 'a'), CWD, 'id')).toBe(fileOf('a', OTHER))
  await carry('a', 'b')
  expect(read('b', OTHER)).toBe('old\n')
  say('a', 'new\n')
  await carry('a', 'c')
  expect(read('c')).toBe('new\n')
  // A third way, of a version to come.
  say('d', 'new\n', { project: 'app-1a2b' })
  expect(transcriptPathOf(join(folder, 'd'), CWD, 'id')).toBe(fileOf('d', 'app-1a2b'))
})

test('a working folder is known by where its links lead, as `claude` sees it', async () => {
  const place = join(realpathSync(folder), 'disk')
  mkdirSync(join(place, 'tree'), { recursive: true })
  symlinkSync(place, join(folder, 'link'))
  const project = join(place, 'tree').replaceAll(/[^A-Za-z0-9]/g, '-')
  say('a', '1\n', { project })
  const cwd = join(folder, 'link/tree')
  expect(transcriptPathOf(join(folder, 'a'), cwd, 'id')).toBe(fileOf('a', project))
  // Also while the worktree is gone.
  rmSync(join(place, 'tree'), { recursive: true })
  expect(transcriptPathOf(join(folder, 'a'), cwd, 'id')).toBe(fileOf('a', project))
  expect(transcriptPathOf(join(folder, 'b'), cwd, 'id')).toBe(fileOf('b', project))
})

test('without a record anywhere the session must not start', async () => {
  expect(await carry('a', 'b')).toEqual({
    ok: false,
    reason: expect.stringMatching(/^Could not copy the conversation record .*ENOENT/),
  })
  expect(await carry('a', 'a')).toEqual({ ok: true })
  say('b', 'here\n', { project: OTHER })
  expect(await carry('a', 'b')).toEqual({ ok: true })
})
