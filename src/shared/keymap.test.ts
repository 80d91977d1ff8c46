import { expect, test } from 'vitest'
import { type Layer, matchBinding } from './keymap'

const LAYERS: Layer[] = ['overview', 'focus', 'rooms', 'inside']

/** What "⌘⇧[" and its like mean in the four layers, in that order. */
function meanings(keys: string): (string | undefined)[] {
  const held = /^[⌘⌃⌥⇧]*/u.exec(keys)?.[0] ?? ''
  const press = {
    key: keys.slice(held.length),
    metaKey: held.includes('⌘'),
    ctrlKey: held.includes('⌃'),
    altKey: held.includes('⌥'),
    shiftKey: held.includes('⇧'),
  }
  return LAYERS.map(layer => matchBinding(press, layer)?.command)
}

const none = undefined

test.each([
  ['⌘n', ['newSession', 'newSession', 'newSession', 'newSession']],
  ['⌘N', ['newSession', 'newSession', 'newSession', 'newSession']],
  ['⌘⇧N', ['newSession', 'newSession', 'newSession', 'newSession']],
  ['⌃n', [none, none, none, none]],
  ['⌥n', [none, none, none, none]],
  ['⌃⌘n', [none, none, none, none]],
  ['⌘1', ['openRow', 'selectTab', 'switchRoom', 'switchRoom']],
  ['⌘6', ['openRow', none, none, none]],
  ['1', [none, 'pickOption', none, 'pickOption']],
  ['⌘[', ['back', 'back', 'back', 'back']],
  ['⌘⇧[', [none, none, none, 'stepTab']],
  ['⌘⇧{', [none, none, none, 'stepTab']],
  ['⌘]', [none, none, none, none]],
  ['Enter', ['openCursor', none, 'openPickedRow', none]],
  ['⌘Enter', ['submit', 'submit', 'submit', 'submit']],
  ['⇧Tab', ['moveFilter', none, none, none]],
  ['ArrowLeft', ['moveCursor', 'moveStation', none, 'moveStation']],
  ['⌘ArrowLeft', [none, none, none, none]],
  ['Escape', [none, none, none, none]],
])('%s', (keys, expected) => {
  expect(meanings(keys)).toEqual(expected)
})
