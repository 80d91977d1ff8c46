import { describe, expect, test } from 'vitest'
import type { ComposerCommand } from '../../../shared/session/slash-commands'
import { composerKey } from './composer-key'
import {
  Draft,
  type DraftState,
  enteredShell,
  openMenu,
  pickedCommand,
  pickedValue,
  sent,
  typed,
  withFiles,
} from './draft'

const command = (name: string, argumentHint = '', stackable = true): ComposerCommand => ({
  name,
  description: '',
  argumentHint,
  stackable,
})
const REVIEW = command('review')
const LEVEL = command('level', '[high|highest|low]')
const MODEL = command('model', '[opus|sonnet]')
const ALONE = command('compact', '', false)
const COMMANDS = [REVIEW, LEVEL, MODEL, ALONE, command('pre-release')]

const empty = new Draft().get()
/** `|` is the caret. */
function written(text: string, more: Partial<DraftState> = {}): DraftState {
  const caret = text.indexOf('|')
  return { ...typed(empty, text.replace('|', ''), caret < 0 ? text.length : caret), ...more }
}
const rows = (state: DraftState) =>
  openMenu(state, COMMANDS)?.rows.map(row => (typeof row === 'string' ? row : `/${row.name}`))

test.each<[string, DraftState, string[] | undefined]>([
  [
    'the start of a name, in any case, then those that hold it',
    written('/Re'),
    ['/review', '/pre-release'],
  ],
  ['on any line', written('Look\n/lev|\nplease'), ['/level']],
  ['not on the line beside it', written('Look|\n/lev'), undefined],
  ['nothing behind a blank', written('/re now'), undefined],
  ['nothing before a blank', written(' /re'), undefined],
  ['all values of the one command', written('', { chips: [LEVEL] }), ['high', 'highest', 'low']],
  ['those that begin so', written('highe', { chips: [LEVEL] }), ['highest']],
  ['none once an instruction begins', written('high and', { chips: [LEVEL] }), undefined],
  ['none with two commands', written('', { chips: [LEVEL, REVIEW] }), undefined],
  ['none for what has a panel of its own', written('', { chips: [MODEL] }), undefined],
])('the menu shows %s', (_, state, expected) => {
  expect(rows(state)).toEqual(expected)
})

test('a closed menu stays closed on its line, until the text changes', () => {
  const closed = written('/re|\n/lev', { dismissedAt: 0 })
  expect(rows(closed)).toBeUndefined()
  expect(rows({ ...closed, caret: 8 })).toEqual(['/level'])
  expect(rows(typed(closed, '/rev\n/lev', 4))).toEqual(['/review'])
  // A picked value closes the list though a longer one begins with it.
  const picked = pickedValue(written('hi', { chips: [LEVEL] }), 'high')
  expect(rows(picked)).toBeUndefined()
  expect(rows(typed(picked, 'highe', 5))).toEqual(['highest'])
})

describe('a picked command', () => {
  test('moves from its line to the head of the message', () => {
    const { state, notice } = pickedCommand(written('Look\n/re|\nplease'), REVIEW)
    expect(state).toMatchObject({ text: 'Look\nplease', chips: [REVIEW], caretTo: 5 })
    expect(notice).toBeNull()
  })

  test('says which one goes when they can’t stand together', () => {
    const alone = pickedCommand(written('/co', { chips: [REVIEW, LEVEL] }), ALONE)
    expect(alone.state.chips).toEqual([ALONE])
    expect(alone.notice).toContain('/compact')
    const next = pickedCommand(alone.state, REVIEW)
    expect(next.state.chips).toEqual([REVIEW])
    expect(next.notice).toContain('/compact')
  })

  test('is refused as the seventh, and its line stays', () => {
    const chips = [...'abcdef'].map(name => command(name))
    const { state, notice } = pickedCommand(written('/re', { chips }), REVIEW)
    expect(state).toMatchObject({ text: '/re', chips })
    expect(notice).toContain('6')
  })
})

test.each([
  ['', '!', ''],
  ['', '!git status', 'git status'],
  ['', '！', ''],
  ['a', '!a', null],
  ['ls', '!', null],
])('from "%s" to "%s" the shell gets %j', (before, after, expected) => {
  expect(enteredShell(empty, before, after)?.text ?? null).toBe(expected)
})

test('a text that comes back stands behind what was written meanwhile', () => {
  const draft = new Draft()
  draft.insert('first')
  draft.change(now => ({ ...now, shell: true }))
  // Otherwise the box would never hold what it should, and the caret couldn't be moved.
  draft.insert('second\r\nline')
  expect(draft.get()).toMatchObject({ text: 'first\n\nsecond\nline', shell: false, caretTo: 18 })
})

test('the same file twice makes two tiles, also after a send', () => {
  const file = { path: '/a.png', url: null }
  const ids = (state: DraftState) => state.attached.map(({ id }) => id)
  const two = withFiles(withFiles(empty, [file]), [file])
  expect(ids(two)).toEqual([1, 2])
  expect(ids(withFiles(sent(two), [file]))).toEqual([3])
})

const press = (key: string, more = {}) => ({ key, metaKey: false, ctrlKey: false, ...more })
const calm = { menu: null, shell: false, hasChips: false, atStart: false }

test.each([
  [press('Enter'), calm, null],
  [press('Enter', { metaKey: true }), { ...calm, menu: 'slash' }, 'send'],
  [press('Enter', { ctrlKey: true }), calm, 'send'],
  [press('Enter'), { ...calm, menu: 'arg' }, 'pick'],
  [press('Tab'), { ...calm, menu: 'slash' }, 'pick'],
  [press('Tab'), { ...calm, menu: 'arg' }, null],
  [press('ArrowUp'), calm, null],
  [press('ArrowUp'), { ...calm, menu: 'arg' }, 'previous'],
  [press('Escape'), calm, null],
  [press('Escape'), { ...calm, menu: 'slash' }, 'closeMenu'],
  [press('Backspace'), { ...calm, shell: true }, null],
  [press('Backspace'), { ...calm, shell: true, atStart: true }, 'leaveShell'],
  [press('Backspace'), { ...calm, hasChips: true, atStart: true }, 'dropChip'],
  // Removes the session, and no command on the way.
  [press('Backspace', { metaKey: true }), { ...calm, hasChips: true, atStart: true }, null],
] as const)('%j with %j: %s', (key, now, expected) => {
  expect(composerKey(key, now)).toBe(expected)
})
