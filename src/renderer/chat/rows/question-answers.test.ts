import { expect, test } from 'vitest'
import { answersAtOnce, answersOf, choose, overrule, type Picked } from './question-answers'

const question = (text: string, multiSelect = false) => ({
  question: text,
  header: '',
  options: ['A', 'B'].map(label => ({ label, description: '' })),
  multiSelect,
})

test('several choices answer in the order of choosing, and a second press takes one back', () => {
  const many = question('Q', true)
  let picked: Picked = new Map()
  const press = (label: string) => {
    picked = choose(picked, many, label)
    return answersOf([many], picked, new Map())
  }
  expect([press('B'), press('A'), press('B'), press('A')]).toEqual([
    { Q: 'B' },
    { Q: 'B, A' },
    { Q: 'A' },
    null,
  ])
  expect(choose(new Map([['Q', ['A']]]), question('Q'), 'B').get('Q')).toEqual(['B'])
})

test('the last deed answers a question with one answer, and all of them one with several', () => {
  const written = new Map([['Q', ' mine ']])
  const chosen: Picked = new Map([['Q', ['A']]])
  const [one, many] = [question('Q'), question('Q', true)]
  const answer = (of: typeof one, picked: Picked) => answersOf([of], picked, written)
  expect(answer(one, overrule(chosen, one, ' mine '))).toEqual({ Q: 'mine' })
  expect(answer(one, overrule(chosen, one, ' '))).toEqual({ Q: 'A' })
  expect(answer(one, choose(new Map(), one, 'B'))).toEqual({ Q: 'B' })
  expect(answer(many, overrule(chosen, many, ' mine '))).toEqual({ Q: 'A, mine' })
})

test('every question needs an answer', () => {
  const both = [question('Q'), question('__proto__')]
  const picked = new Map([['__proto__', ['B']]])
  const answers = answersOf(both, picked, new Map([['Q', ' mine ']]))
  expect(Object.entries(answers ?? {})).toEqual([
    ['Q', 'mine'],
    ['__proto__', 'B'],
  ])
  expect(answersOf(both, new Map([['Q', ['A']]]), new Map([['__proto__', '  ']]))).toBeNull()
  expect([both, both.slice(1), [question('Q', true)]].map(answersAtOnce)).toEqual([
    false,
    true,
    false,
  ])
})
