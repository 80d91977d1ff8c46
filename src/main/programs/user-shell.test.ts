import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { userShell } from './user-shell'

test("the user's shell is the one named, or else one that is there", () => {
  expect(userShell({ SHELL: ' /opt/fish ' })).toBe('/opt/fish')
  expect(existsSync(userShell({}))).toBe(true)
})
