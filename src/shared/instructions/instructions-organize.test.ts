import { beforeEach, expect, test } from 'vitest'
import { setLocale } from '../i18n'
import { readOrganized } from './instructions-organize'

beforeEach(() => setLocale('en'))

const answer = (...rules: unknown[]) => JSON.stringify({ claudeMd: ' Be brief. ', rules })

test('an answer is read out of what stands around it', () => {
  const rule = { name: 'api', paths: [' src/** ', ''], body: 'Errors are values.\n' }
  const said = `Here it is:\n\`\`\`json\n${answer(rule, { name: 'b', body: 'b' })}\n\`\`\``
  expect(readOrganized(said)).toEqual({
    ok: true,
    claudeMd: 'Be brief.',
    rules: [
      { name: 'api', paths: ['src/**'], body: 'Errors are values.' },
      { name: 'b', paths: [], body: 'b' },
    ],
  })
})

test.each([
  ['Sorry } {', 'No JSON'],
  [`${answer()} :-}`, 'Could not read the JSON'],
  ['{"claudeMd": "a", "rules": [{}', 'Could not read the JSON'],
  ['{"claudeMd": "a"}', 'The JSON has the wrong shape'],
  [answer('a'), 'The JSON has the wrong shape'],
  [answer({ name: 'a', paths: 'src/**', body: 'a' }), 'The JSON has the wrong shape'],
  [answer({ name: '../a', body: 'a' }), 'Unusable rule name: ../a'],
  [answer({ body: 'a' }), 'Unusable rule name: undefined'],
  [answer({ name: 'premise', body: 'a' }), 'It tried to rewrite the premise rule'],
  [answer({ name: 'a', body: 'a' }, { name: 'a', body: 'b' }), 'Duplicate rule name: a'],
  [answer({ name: 'a', body: ' ' }), 'The body of rule a is empty'],
  ['{"claudeMd": " ", "rules": []}', 'The result was empty'],
])('nothing is guessed from %s', (said, reason) => {
  expect(readOrganized(said)).toEqual({ ok: false, reason })
})
