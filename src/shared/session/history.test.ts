import { expect, test } from 'vitest'
import { DICTIONARIES } from '../i18n'
import { History } from './history'

const { ja, en } = DICTIONARIES

test.each([
  ['today', en.session.conversationGone],
  ['by an earlier version', en.session.conversationGonePast[0]!],
  ['in the other language', ja.session.conversationGonePast[0]!],
])('a lost conversation is known by its notice, as it was written %s', (_, text) => {
  const history = new History()
  history.add({ kind: 'user_echo', text: 'Hello' })
  expect(history.instructed).toBe(true)
  history.add({ kind: 'notice', text })
  expect(history.instructed).toBe(false)
})
