import { describe, expect, test } from 'vitest'
import { parseJsonObject } from './json-in-text'
import { asRecord, asText } from './read'

const P = '{"prompt": "Go"}'

test.each([
  ['words around it', `Here you are: ${P} (an empty one would be {}).`, 'Go'],
  ['raw line breaks', '{"prompt": "One\n\ttwo \\"three\\""}', 'One\n\ttwo "three"'],
  [
    'braces and quotes inside strings',
    '{"prompt": "if (a) { say(\\"}\\") }"}',
    'if (a) { say("}") }',
  ],
  ['an object that never closes before it', `{ "a": 1, ${P}`, 'Go'],
  ['an odd quote before it', `The 5" pipe { fits }: ${P}`, 'Go'],
  ['a backslash before it', `\\${P}`, 'Go'],
  ['an object around it', `{"answer": ${P}}`, 'Go'],
  ['nothing but blanks', '{"prompt": "  "}', null],
  ['no object', 'Sorry.', null],
])('finds the instruction with %s', (_, answer, prompt) => {
  expect(parseJsonObject(answer, value => asText(asRecord(value).prompt).trim() || null)).toBe(
    prompt,
  )
})

describe('hostile text ends soon', () => {
  const N = 20_000
  test.each([
    ['opened braces', '{'.repeat(N)],
    ['nested objects', `${'{"a":'.repeat(N)}1${'}'.repeat(N)}`],
    ['nested objects around a mistake', `${'{"a":'.repeat(N)}x${'}'.repeat(N)}`],
    ['nested nonsense', `${'{'.repeat(N)}${'}'.repeat(N)}`],
    ['quotes and braces', '{"'.repeat(N)],
    ['escaped quotes', `{${'\\" \n'.repeat(N)}}`],
  ])('%s', (_, text) => {
    const before = process.cpuUsage()
    expect(parseJsonObject(text, () => null)).toBeNull()
    // What the others on a busy machine take doesn't count.
    expect(process.cpuUsage(before).user / 1000).toBeLessThan(5_000)
  })
})
