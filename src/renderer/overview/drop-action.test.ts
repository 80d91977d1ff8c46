import { expect, test } from 'vitest'
import { type DropTarget, dropAction } from './drop-action'

const one = { sessionId: 'one', repo: 'a/x', groupId: null }
const two = { ...one, sessionId: 'two' }
const folder = { kind: 'folder', repo: 'a/x', groupId: 'g', team: false } as const

test.each<[string, Parameters<typeof dropAction>[0], DropTarget, string]>([
  ['a card on another', one, { kind: 'card', ...two }, 'create'],
  ['a card on a group', one, folder, 'join'],
  ['a card on a team', one, { ...folder, team: true }, 'none'],
  ['a card on itself', one, { kind: 'card', ...one }, 'none'],
  ['a card on one in a group', one, { kind: 'card', ...two, groupId: 'g' }, 'none'],
  ['a card out of its group', { ...one, groupId: 'g' }, { kind: 'card', ...two }, 'none'],
  ['a card of another repository', { ...one, repo: 'b/y' }, folder, 'none'],
  ['a card that has gone', null, folder, 'none'],
])('%s', (_, dragged, target, kind) => {
  expect(dropAction(dragged, target).kind).toBe(kind)
})
