import { execFileSync } from 'node:child_process'
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { parseDiff } from './diff'

let repo = ''

const git = (...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], {
    cwd: repo,
    encoding: 'utf8',
  })
const write = (path: string, text: string | Buffer) => writeFileSync(join(repo, path), text)

beforeAll(() => {
  repo = mkdtempSync(join(tmpdir(), 'diff-'))
  git('init', '-q')
  mkdirSync(join(repo, 'x b'))
  write('edited name', 'one\n-- two\nthree\n')
  write('moved', `${'line\n'.repeat(9)}`)
  write('x b/script', 'run\n')
  write('gone', 'last')
  write('image', Buffer.from([0, 1]))
  git('add', '.')
  git('commit', '-qm', 'first')

  write('edited name', 'one\ntwo\nthree\n')
  git('mv', 'moved', 'new "place"')
  chmodSync(join(repo, 'x b/script'), 0o755)
  git('rm', '-q', 'gone')
  write('image', Buffer.from([0, 2]))
  write('x b/empty', '')
  write('日本\t.md', 'text\n')
  git('add', '.')
})

afterAll(() => rmSync(repo, { recursive: true, force: true }))

test.each([['true'], ['false']])('reads what git writes, with core.quotePath=%s', quotePath => {
  const files = parseDiff(git('-c', `core.quotePath=${quotePath}`, 'diff', '--cached', '-M'))
  const facts = files.map(file => [
    file.status,
    file.oldPath,
    file.path,
    file.binary,
    file.added,
    file.removed,
  ])
  expect(facts.sort((a, b) => String(a[2]).localeCompare(String(b[2]), 'en'))).toEqual([
    ['modified', null, 'edited name', false, 1, 1],
    ['deleted', null, 'gone', false, 0, 1],
    ['modified', null, 'image', true, 0, 0],
    ['renamed', 'moved', 'new "place"', false, 0, 0],
    // Neither has a line of its own that names it.
    ['added', null, 'x b/empty', false, 0, 0],
    ['modified', null, 'x b/script', false, 0, 0],
    ['added', null, '日本\t.md', false, 1, 0],
  ])
  expect(files.find(file => file.path === 'edited name')?.hunks).toEqual([
    {
      header: '@@ -1,3 +1,3 @@',
      lines: [
        { kind: 'context', text: 'one', oldLine: 1, newLine: 1 },
        // Looks like the name of a file, but stands within a hunk.
        { kind: 'removed', text: '-- two', oldLine: 2, newLine: null },
        { kind: 'added', text: 'two', oldLine: null, newLine: 2 },
        { kind: 'context', text: 'three', oldLine: 3, newLine: 3 },
      ],
    },
  ])
})

test('shows how a conflict was solved, which git writes in a form of its own', () => {
  git('commit', '-qm', 'second')
  git('checkout', '-qb', 'theirs', 'HEAD~')
  write('edited name', 'one\ntheirs\nthree\n')
  git('commit', '-qam', 'third')
  git('checkout', '-q', '-')
  expect(() => git('merge', 'theirs')).toThrow()
  write('edited name', 'one\nboth\nthree\n')
  git('commit', '-qam', 'merged')
  const [file, ...others] = parseDiff(git('show', '--format='))
  expect(others).toEqual([])
  expect(file).toMatchObject({ path: 'edited name', status: 'modified', added: 1, removed: 2 })
  expect(file?.hunks[0]?.lines).toEqual([
    { kind: 'context', text: 'one', oldLine: 1, newLine: 1 },
    { kind: 'removed', text: 'two', oldLine: 2, newLine: null },
    { kind: 'removed', text: 'theirs', oldLine: null, newLine: null },
    { kind: 'added', text: 'both', oldLine: null, newLine: 2 },
    { kind: 'context', text: 'three', oldLine: 3, newLine: 3 },
  ])
})

test('names the copies that a person’s git is set to look for', () => {
  const copy = 'similarity index 100%\ncopy from a file\ncopy to b file'
  expect(parseDiff(`diff --git a/a file b/b file\n${copy}`)).toMatchObject([
    { path: 'b file', status: 'added', oldPath: null },
  ])
})

test('what stands before the first file is no change', () => {
  expect(parseDiff('')).toEqual([])
  expect(parseDiff('+ added\n@@ -1 +1 @@\n- removed')).toEqual([])
})
