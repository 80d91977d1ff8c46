import { beforeEach, describe, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import {
  insideRepo,
  outputBlock,
  outputLines,
  type RepoSetupStep,
  repoSetupNotice,
  repoSetupProgress,
} from './repo-setup'

beforeEach(() => setLocale('en'))

test.each([
  ['.env', true],
  ['./certs/', true],
  ['..hidden/x', true],
  ['', false],
  ['/etc/passwd', false],
  ['~/x', false],
  ['a/../../x', false],
  ['..', false],
])('the path %j inside the repository: %s', (path, inside) => {
  expect(insideRepo(path)).toBe(inside)
})

test('progress counts files first, then commands', () => {
  const setup = { files: ['f'], commands: ['c', 'd'] }
  expect(repoSetupProgress(setup, 0)).toMatchObject({ index: 1, total: 3, target: 'f' })
  expect(repoSetupProgress(setup, 2)).toMatchObject({ index: 3, total: 3, target: 'd' })
})

describe('command output', () => {
  test.each([
    ['10%\r50%\r100%\n', false, ['100%']],
    ['\x1b[1;32mdone\x1b[0m\r\n\r\n next \r\n', false, ['done', 'next']],
    ['\x1b]0;title\x07a\x1b]0;t\x1b\\b\x1bMc', false, ['abc']],
    ['\x1b[1mred\x1b(B\x1b[m \x1b7\x1b8end', false, ['red end']],
    ['lf of a line\nwhole', true, ['whole']],
    ['lf\rredrawn\nwhole', true, ['redrawn', 'whole']],
  ])('%j reads as a person saw it', (text, cutHead, lines) => {
    expect(outputLines(text, { cutHead })).toEqual(lines)
  })

  test('cannot close its own block', () => {
    expect(outputBlock(['a ```` b'])).toBe('\n\n`````\na ```` b\n`````\n')
    expect(outputBlock([])).toBe('')
  })
})

test('the notice names every step, a failed one with its output', () => {
  const failed: RepoSetupStep = {
    kind: 'failed',
    command: 'make',
    reason: 'exit 2',
    output: ['no'],
  }
  const notice = repoSetupNotice([failed, { kind: 'missing', path: '.env' }], true)
  expect(notice).toBe(
    'Stopped the setup\n- `make` failed (exit 2)\n\n```\nno\n```\n\n- Could not copy .env because it is not in the main clone',
  )
  expect(repoSetupNotice([], true)).toBeNull()
})
