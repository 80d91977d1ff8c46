import { beforeAll, describe, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import type { SlashCommand } from './events'
import {
  composeMessage,
  isStackable,
  lineAt,
  matchSlashCommands,
  pickChip,
  removeLine,
  runsBuiltIn,
  toSlashScope,
} from './slash-commands'

beforeAll(() => setLocale('en'))

const command = (name: string, description = ''): SlashCommand => ({
  name,
  description,
  argumentHint: '',
})
const skills = (...names: string[]) => names.map(name => command(name, 'Does it (user)'))
const names = (commands: SlashCommand[]) => commands.map(({ name }) => name)

test.each([
  ['Review the diff\n (user)', 'Review the diff', 'user'],
  ['(project)', '', 'project'],
  ['Review (team)', 'Review (team)', null],
  ['Review (user) now', 'Review (user) now', null],
])('the scope of %j', (description, text, scope) => {
  expect(toSlashScope(description)).toEqual({ text, scope })
})

test('only what is expanded together may stand together', () => {
  const known = new Set(['deploy', 'code-review'])
  expect(isStackable(command('code-review'), known)).toBe(false)
  expect(isStackable(command('deploy'), known)).toBe(true)
  expect(isStackable(command('ops:deploy'), known)).toBe(false)
  expect(isStackable(command('ops:deploy'), new Set())).toBe(true)
  expect(isStackable(command('compact', 'Compact it'))).toBe(false)
})

test.each([
  ['/compact hard', [], true],
  ['/fix it', [], false],
  ['/named it', [], false],
  ['/other it', [], false],
  ['/other it', ['fix'], true],
  ['/fix it', ['fix'], false],
  ['/compact/src is full', ['fix'], false],
  ['compact it', ['fix'], false],
])('%j, with the skills %j, is a command of its own: %j', (text, known, expected) => {
  const listed = [command('compact', 'Compact it'), command('named'), ...skills('fix')]
  expect(runsBuiltIn(text, listed, new Set(known))).toBe(expected)
})

describe('picking a command', () => {
  const alone = (name: string) => `/${name} only works on its own (expansion stops here)`
  const six = skills('a', 'b', 'c', 'd', 'e', 'f')

  test.each([
    ['again', skills('a'), skills('a')[0], ['a'], true, null],
    ['beside another', skills('a'), skills('b')[0], ['a', 'b'], true, null],
    ['a solo one first', [], command('compact'), ['compact'], true, null],
    ['a solo one over a full row', six, command('compact'), ['compact'], true, alone('compact')],
    ['over a solo one', [command('compact')], skills('a')[0], ['a'], true, alone('compact')],
    [
      'a seventh',
      six,
      skills('g')[0],
      names(six),
      false,
      'Up to 6 skills (anything after that is not expanded)',
    ],
  ])('%s', (_, chips, picked, row, taken, notice) => {
    const pick = pickChip(chips, picked as SlashCommand)
    expect({ ...pick, chips: names(pick.chips) }).toEqual({ chips: row, taken, notice })
  })
})

describe('the line under the caret', () => {
  const text = 'one\n/two\nthree'

  test.each([
    [-1, 0, 3],
    [0, 0, 3],
    [3, 0, 3],
    [4, 4, 8],
    [8, 4, 8],
    [99, 9, 14],
  ])('at %d', (caret, start, end) => {
    expect(lineAt(text, caret)).toEqual({ start, end, text: text.slice(start, end) })
  })

  test.each([
    [text, 0, '/two\nthree'],
    [text, 5, 'one\nthree'],
    [text, 99, 'one\n/two'],
    ['/two', 1, ''],
  ])('goes without leaving a blank line', (whole, caret, left) => {
    expect(removeLine(whole, lineAt(whole, caret))).toBe(left)
  })
})

test.each([
  ['/REV', ['review', 'revert', 'pr-review']],
  ['/', ['review', 'pr-review', 'revert']],
  ['/rev x', []],
  ['a /rev', []],
])('%s completes', (line, found) => {
  expect(names(matchSlashCommands(line, skills('review', 'pr-review', 'revert')))).toEqual(found)
})

test('commands open the message', () => {
  expect(composeMessage(skills('a', 'b'), '  fix it ')).toBe('/a /b fix it')
  expect(composeMessage([], ' ')).toBe('')
})
