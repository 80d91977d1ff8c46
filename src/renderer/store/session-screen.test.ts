import { beforeEach, expect, test } from 'vitest'
import { makeCard } from '../../../test/window/cards'
import type { CardData } from '../../shared/session/card'
import type { TabKey } from '../../shared/session/tabs'
import { Store } from './store'

let store: Store
const screen = () => store.getState().screen

function cards(a: Partial<CardData> = {}, b: Partial<CardData> = {}) {
  const all = [makeCard({ sessionId: 'a', ...a }), makeCard({ sessionId: 'b', ...b })]
  store.dispatch({ type: 'cards', cards: all })
}
const focus = (id: string | null) => store.dispatch({ type: 'focus', id })

beforeEach(() => {
  store = new Store()
  cards()
  focus('a')
})

test('the next session never meets the terminal, nor the wishes and questions of the last', () => {
  const seen: string[] = []
  store.subscribe(() => seen.push(`${screen().sessionId} ${screen().tab}`))
  store.dispatch({ type: 'revealInChat', text: 'cart' })
  store.dispatch({ type: 'dialog', dialog: 'runPending' })
  focus('b')
  expect(screen()).toMatchObject({ reveal: null, dialog: null })
  store.dispatch({ type: 'tab', tab: 'terminal' })
  focus('a')
  // A state in between, with the terminal of A, would already have opened a shell.
  expect(seen.slice(-2)).toEqual(['b terminal', 'a chat'])
})

test('the panel stays with whoever chooses models, as long as it has something to hang at', () => {
  const panel = () => screen().panel
  store.dispatch({ type: 'panel', anchor: 'composer' })
  focus('b')
  expect(panel()).toBe('composer')
  cards({}, { state: 'exited' })
  expect(panel()).toBeNull()
  store.dispatch({ type: 'panel', anchor: 'pill' })
  expect(panel()).toBe('pill')
  cards({ model: null }, { state: 'exited' })
  focus('a')
  expect(panel()).toBeNull()
})

test.each<[string, Partial<CardData>, TabKey]>([
  ['at rest', {}, 'changes'],
  ['at work', { state: 'running', unseenTurns: 1 }, 'changes'],
  ['that never ran', { state: 'pending' }, 'chat'],
  ['that was told nothing yet', { lastRespondedAt: null }, 'chat'],
  ['with a question', { state: 'running', question: 'Which?' }, 'chat'],
  ['with a mail to confirm', { mailSend: 1 }, 'chat'],
  ['with news', { unseenTurns: 1 }, 'chat'],
])('whoever reads changes meets a session %s', (_, fields, tab) => {
  cards({}, fields)
  store.dispatch({ type: 'tab', tab: 'changes' })
  store.dispatch({ type: 'focus', id: 'b', peek: true })
  expect(screen().tab).toBe(tab)
  // It was only looked at in passing.
  focus('a')
  expect(screen().tab).toBe('changes')
  focus('b')
  expect(screen().tab).toBe(tab)
  // Nobody has chosen its conversation.
  focus('a')
  expect(screen().tab).toBe('changes')
})

test('a session that is on the screen already shows its conversation when its call is followed', () => {
  store.dispatch({ type: 'tab', tab: 'changes' })
  cards({ unseenTurns: 1 }, {})
  // Whoever reads on isn't led away.
  expect(screen().tab).toBe('changes')
  focus('a')
  expect(screen().tab).toBe('chat')
})

test('a session that never ran has nothing but its conversation', () => {
  store.dispatch({ type: 'tab', tab: 'changes' })
  cards({ state: 'pending' })
  expect(screen().tab).toBe('chat')
  store.dispatch({ type: 'tab', tab: 'changes' })
  expect(screen().tab).toBe('chat')
})

test('each wish to see a text is a new one; another tab ends it', () => {
  const reveal = (text: string) => store.dispatch({ type: 'revealInChat', text })
  reveal('cart')
  reveal('cart')
  expect(screen().reveal).toEqual({ text: 'cart', seq: 2 })
  store.dispatch({ type: 'tab', tab: 'changes' })
  reveal('')
  expect(screen()).toMatchObject({ tab: 'chat', reveal: null })
})
