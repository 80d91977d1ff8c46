import { expect, test } from 'vitest'
import { cursorStep, moveCursor } from './move-cursor'

test('the manager of a team stands alone over the first two members', () => {
  const walk = (...keys: string[]) =>
    keys.reduce((now, key) => moveCursor(now, cursorStep(`Arrow${key}`), true), 0)
  expect(walk('Down')).toBe(1)
  expect(walk('Right', 'Right', 'Up')).toBe(0)
  expect(walk('Down', 'Down', 'Up')).toBe(1)
  expect(walk('Up')).toBe(0)
  expect(walk('Right', 'Left')).toBe(0)
})
