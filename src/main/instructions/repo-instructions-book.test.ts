import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs'
import { join } from 'node:path'
import { setImmediate as next } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { setLocale } from '../../shared/i18n'
import { write } from '../git/test-repo'
import { foreign } from './box-copy'
import { commitAll } from './instructions-history'
import type { RepoInstructionsBook } from './repo-instructions-book'
import { appendText, readSource, setRule, writeOrRemove } from './source'
import { files, type TestInstructions, testInstructions } from './test-instructions'

let its: TestInstructions
let folder: string
let source: string
let book: RepoInstructionsBook
let warnings: string[]

beforeEach(() => {
  setLocale('en')
  its = testInstructions()
  ;({ folder, source, warnings } = its)
  book = its.open()
})
afterEach(() => its.dispose())

const boxPath = (box: string, ...path: string[]) => its.boxPath(box, ...path)
const sync = (box = 'api-1') => book.sync('/acme/api', boxPath(box, 'one'))

const MARK = { '.claude/.vantrel-instructions': '' }

describe('the copy in a box', () => {
  test('is what Claude Code reads above every worktree, and goes with its source', async () => {
    write(source, {
      'CLAUDE.md': '\nBe brief.\n\n',
      'rules/api.md': '---\npaths:\n  - src/**\nreview: false\n---\nErrors are values.\n',
      'rules/premise.md': 'A tool for one.',
      'rules/README.md': 'no rule',
      'rules/vantrel-premise.md': 'old',
    })
    await sync()
    expect(files(boxPath('api-1'))).toEqual({
      ...MARK,
      'CLAUDE.md': 'Be brief.\n',
      '.claude/rules/api.md':
        '---\npaths:\n  - "src/**"\n  - "*/src/**"\n---\nErrors are values.\n',
      '.claude/rules/premise.md':
        '# Product premise\n\nThis is the product premise of this repository. Do not choose specs or implementations that contradict it.\n\nA tool for one.\n',
    })

    rmSync(join(source, 'rules'), { recursive: true })
    // So a session knows its place that began while the state folder was reached through a link.
    symlinkSync(folder, join(folder, 'link'))
    await book.sync('/acme/api', join(folder, 'link/worktrees/api-1/one'))
    expect(files(boxPath('api-1'))).toEqual({ ...MARK, 'CLAUDE.md': 'Be brief.\n' })
    rmSync(join(source, 'CLAUDE.md'))
    await sync()
    expect(readdirSync(boxPath('api-1'))).toEqual(['one'])
    expect(warnings).toEqual([])
  })

  test('touches no rule that stays the same, and removes what is none', async () => {
    write(source, { 'rules/a.md': 'a', 'rules/b.md': 'b' })
    await sync()
    const rules = boxPath('api-1', '.claude/rules')
    const inode = () => statSync(join(rules, 'a.md')).ino
    const before = inode()
    write(rules, { 'vantrel-premise.md': 'old', 'more/c.md': 'c' })
    rmSync(join(rules, 'b.md'))
    symlinkSync(join(source, 'rules/b.md'), join(rules, 'b.md'))
    write(source, { 'rules/b.md': 'B' })
    await sync()
    expect(files(rules)).toEqual({ 'a.md': 'a\n', 'b.md': 'B\n' })
    expect(inode()).toBe(before)
    expect(readFileSync(join(source, 'rules/b.md'), 'utf8')).toBe('B')
  })

  test('is whole for everyone who reads it while thirty others start', async () => {
    const rules = Array.from({ length: 20 }, (_, i) => [`rules/r${i}.md`, 'x'.repeat(5000)])
    write(source, Object.fromEntries(rules))
    await sync()
    let starting = true
    const starts = (async () => {
      for (let i = 0; i < 30; i++) {
        write(source, { 'rules/r0.md': String(i % 10).repeat(5000) })
        await sync()
      }
      starting = false
    })()
    let reads = 0
    while (starting) {
      const found = Object.values(files(boxPath('api-1', '.claude/rules')))
      expect(found.filter(text => text.length === 5001)).toHaveLength(20)
      reads++
      await next()
    }
    await starts
    expect(reads).toBeGreaterThan(30)
  })

  test('never takes the place of what someone put there by hand', async () => {
    write(source, { 'CLAUDE.md': 'ours' })
    write(boxPath('api-1'), { '.claude/rules/mine.md': 'mine' })
    write(boxPath('api-2'), { 'CLAUDE.md': 'mine' })
    for (const box of ['api-1', 'api-1', 'api-2']) await sync(box)
    expect(files(boxPath('api-1'))).toEqual({ '.claude/rules/mine.md': 'mine' })
    expect(files(boxPath('api-2'))).toEqual({ 'CLAUDE.md': 'mine' })
    expect(warnings).toEqual(
      ['api-1', 'api-2'].map(box =>
        expect.stringContaining(`${boxPath(box)} has a hand-placed CLAUDE.md`),
      ),
    )
    expect((await book.view('/acme/api')).blocked).toEqual([boxPath('api-1'), boxPath('api-2')])

    rmSync(boxPath('api-1', '.claude'), { recursive: true })
    await sync()
    expect(files(boxPath('api-1'))).toEqual({ ...MARK, 'CLAUDE.md': 'ours\n' })
  })

  test('leaves a link placed by hand alone, also while it leads nowhere', async () => {
    write(source, { 'CLAUDE.md': 'ours' })
    const link = boxPath('api-1', 'CLAUDE.md')
    symlinkSync(join(folder, 'unmounted/CLAUDE.md'), link)
    await sync()
    expect(readlinkSync(link)).toBe(join(folder, 'unmounted/CLAUDE.md'))
    expect(warnings).toEqual([expect.stringContaining('has a hand-placed CLAUDE.md')])
  })

  test('is known as ours at every moment at which it could be cut off', async () => {
    write(source, { 'CLAUDE.md': 'a', 'rules/a.md': 'a' })
    for (const step of ['made', 'removed']) {
      let busy = true
      const copy = sync().finally(() => {
        busy = false
      })
      while (busy) {
        expect([step, foreign(boxPath('api-1'))]).toEqual([step, false])
        await next()
      }
      await copy
      expect(existsSync(boxPath('api-1', '.claude'))).toBe(step === 'made')
      rmSync(source, { recursive: true, force: true })
    }
  })

  test('that fails is said once, and keeps no session from starting', async () => {
    write(source, { 'CLAUDE.md': 'a' })
    write(boxPath('api-1'), MARK)
    mkdirSync(boxPath('api-1', 'CLAUDE.md'))
    for (const _start of [1, 2]) await sync()
    expect(warnings).toEqual([expect.stringContaining('The session starts anyway')])
  })

  test('has no place beside other worktrees, nor for a key that leads out', async () => {
    write(source, { 'CLAUDE.md': 'a' })
    const elsewhere = join(folder, 'repo/.vantrel-worktrees/one')
    mkdirSync(elsewhere, { recursive: true })
    await book.sync('/acme/api', elsewhere)
    await book.sync('/../api', boxPath('api-1', 'one'))
    await book.sync('/', boxPath('api-1', 'one'))
    expect([files(join(folder, 'repo')), files(boxPath('api-1'))]).toEqual([{}, {}])
    expect(warnings).toEqual([])
  })
})

describe('the source', () => {
  test('is read in the order of its files', async () => {
    write(source, { 'rules/api.md': '1', 'rules/api2.md': '2', 'rules/api-docs.md': '3' })
    const { rules } = await book.view('/acme/api')
    expect(rules.map(({ name }) => name)).toEqual(['api-docs', 'api', 'api2'])
  })

  test('keeps the review switch that a change does not name, and never one of the premise', async () => {
    const off = { paths: [' src/** ', ' '], body: 'a', skipReview: true }
    for (const name of ['api', 'premise']) await setRule(source, { ...off, name })
    await setRule(source, { name: 'api', paths: [], body: 'b' })
    expect((await readSource(source)).rules).toEqual([
      { name: 'api', paths: [], body: 'b', skipReview: true },
      { name: 'premise', paths: [], body: 'a' },
    ])
    await setRule(source, { name: 'api', paths: [], body: 'b', skipReview: false })
    expect(files(source)['rules/api.md']).toBe('b\n')
  })

  test('never holds an empty CLAUDE.md, and loses none that cannot be read', async () => {
    const file = join(source, 'CLAUDE.md')
    await appendText(file, ' one ')
    await appendText(file, 'two')
    expect(files(source)).toEqual({ 'CLAUDE.md': 'one\n\ntwo\n' })
    await writeOrRemove(file, ' \n')
    expect(files(source)).toEqual({})
    mkdirSync(file)
    await expect(appendText(file, 'three')).rejects.toThrow('Not an ordinary file')
    expect(readdirSync(join(source, '..'))).toEqual(['api'])
  })
})

describe('what former versions left', () => {
  const organized = () =>
    JSON.parse(readFileSync(join(folder, 'repo-instructions/.organized.json'), 'utf8'))

  test('the rules of a team go to CLAUDE.md, once', async () => {
    write(source, { 'CLAUDE.md': 'First.\n\nKnown.\n' })
    const legacy = {
      'acme/api': ' Known. ',
      'acme/web': 'Team rules.\n',
      'no key': 'x',
      '../x/y': 'x',
      'acme/empty': ' ',
    }
    await book.migrate(legacy)
    await writeOrRemove(join(source, 'CLAUDE.md'), '')
    await its.open().migrate(legacy)
    expect(files(join(folder, 'repo-instructions'))).toEqual({
      '.migrated-repo-rules': '[\n  "acme/api",\n  "acme/web"\n]\n',
      'acme/web/CLAUDE.md': 'Team rules.\n',
    })
    expect(warnings).toEqual([])
  })

  test('one that cannot be moved is tried again', async () => {
    mkdirSync(join(source, 'CLAUDE.md'))
    await book.migrate({ 'acme/api': 'Rules.' })
    expect(warnings).toEqual([expect.stringContaining('It will retry at the next start')])
    rmSync(join(source, 'CLAUDE.md'), { recursive: true })
    await its.open().migrate({ 'acme/api': 'Rules.' })
    expect(files(source)).toEqual({ 'CLAUDE.md': 'Rules.\n' })
  })

  test('the premise becomes a rule, with a history of how', async () => {
    write(source, {
      'CLAUDE.md': 'Be brief.\n',
      'premise.md': 'A tool for one.\n',
      'premise-proposals.json': '[{"text": "Calm."}, {"text": " "}, 1, {"text": "for one"}]',
    })
    write(join(folder, 'repo-instructions/acme/.github'), { 'premise.md': 'Shared.' })
    await book.upgrade()
    expect(files(source)).toEqual({
      'CLAUDE.md': 'Be brief.\n',
      'rules/premise.md': 'A tool for one.\n\nCalm.\n',
    })
    const log = [
      'Took 2 pending premise proposal(s) into the premise rule',
      'Moved the product premise into the premise rule',
      'Started keeping history',
    ]
    expect(await its.messages()).toEqual(log)
    expect(organized()).toEqual({ 'acme/.github': 'pending', 'acme/api': 'pending' })
    for (const box of ['api-1', 'api-2']) {
      expect(files(boxPath(box))['.claude/rules/premise.md']).toContain('Calm.')
    }
    expect(files(boxPath('web-1'))).toEqual({})

    await its.open().upgrade()
    expect(await its.messages()).toEqual(log)
    expect(warnings).toEqual([])
  })

  test('an upgrade that was cut off takes nothing twice', async () => {
    write(source, {
      'premise.md': 'A tool for one.',
      'rules/premise.md': 'A tool for one.\n',
      'premise-proposals.json': 'damaged',
    })
    await commitAll(source, 'before')
    await book.upgrade()
    expect(files(source)).toEqual({ 'rules/premise.md': 'A tool for one.\n' })
    expect(await its.messages()).toEqual([
      'Took 0 pending premise proposal(s) into the premise rule',
      'Moved the product premise into the premise rule',
      'before',
    ])
    // Its history began otherwise, so nobody asked for a tidying.
    expect(existsSync(join(folder, 'repo-instructions/.organized.json'))).toBe(false)
  })

  test('a damaged file that goes is in the history first', async () => {
    write(source, { 'CLAUDE.md': 'a' })
    await commitAll(source, 'before')
    // An older version ran in between.
    write(source, { 'premise-proposals.json': '[{"text": "Keep me' })
    await book.upgrade()
    const entries = await book.history('/acme/api')
    const kept = entries.find(({ message }) => message === 'Changes made outside')
    expect(await book.diff('/acme/api', kept?.rev ?? '')).toContain('Keep me')
  })
})

test('the settings read one repository, and nothing without an origin', async () => {
  write(source, { 'CLAUDE.md': 'a' })
  await commitAll(source, 'first')
  const [entry] = await book.history('/acme/api')
  expect(entry?.message).toBe('first')
  expect(await book.diff('/acme/api', entry?.rev ?? '')).toContain('+a')
  const nowhere = '/'
  expect([await book.history(nowhere), await book.diff(nowhere, 'abcd')]).toEqual([[], null])
  expect((await book.view(nowhere)).key).toBeNull()
  expect(await book.view('/acme/new')).toEqual({
    key: 'acme/new',
    claudeMd: '',
    rules: [],
    blocked: [],
  })
})
