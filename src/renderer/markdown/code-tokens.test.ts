import { expect, test } from 'vitest'
import { toTokens } from './code-tokens'

/** Each token that isn't plain, with the first letter of its kind. */
function sketch(lang: string, code: string): string {
  const tokens = toTokens(lang, code)
  expect(tokens.map(token => token.text).join('')).toBe(code)
  return tokens.map(({ kind, text }) => (kind === 'plain' ? text : `<${kind[0]} ${text}>`)).join('')
}

test.each([
  ['TS', 'if (x) return "a // b" // c "d"', '<k if> (x) <k return> <s "a // b"> <c // c "d">'],
  ['js', 'a /* b\nc */ d /* e', 'a <c /* b\nc */> d /* e'],
  ['js', "`a\n\\`b` 'c\\'' \"d\ne\"", "<s `a\n\\`b`> <s 'c\\''> \"d\ne\""],
  [
    'js',
    '1_000.5 0x1f 1e3 12px 3. If iffy $if',
    '<n 1_000.5> 0x1f 1e3 12px <n 3>. If iffy $<k if>',
  ],
  ['json', '{"a": [1, true]}', '{<s "a">: [<n 1>, <k true>]}'],
  ['js', '"a" `b "c"', '<s "a"> `b <s "c">'],
  ['sh', 'for f in $HOME/a#b', '<k for> f <k in> $HOME/a<c #b>'],
  ['bash', 'echo \'a\\\' "b\\"c" 12', 'echo <s \'a\\\'> <s "b\\"c"> <n 12>'],
  ['diff', '--- a\n+b\n+c\n d\ne', '<r --- a\n><a +b\n><a +c\n> d\ne'],
  ['python', 'if "a"', 'if "a"'],
])('%s %j', (lang, code, expected) => {
  expect(sketch(lang, code)).toBe(expected)
})

test('an empty code has no tokens, or one empty plain one where lines or nothing are told apart', () => {
  expect(toTokens('ts', '')).toEqual([])
  expect(toTokens('diff', '')).toEqual([{ kind: 'plain', text: '' }])
  expect(toTokens('', '')).toEqual([{ kind: 'plain', text: '' }])
  expect(toTokens('diff', 'a\nb\n')).toHaveLength(1)
})

test('what follows the limit is one plain token', () => {
  expect(toTokens('js', '1 2 3 4', 3).map(({ text }) => text)).toEqual(['1', ' ', '2', ' 3 4'])
  expect(toTokens('diff', '+a\n+b\n+c', 1).map(({ text }) => text)).toEqual(['+a\n', '+b\n+c'])
})

// Each opens something again and again that nothing closes.
test('1 MB of hostile code takes no longer than a blink', () => {
  for (const [lang, part] of [
    ['js', '\\`'],
    ['js', '/*'],
    ['js', '"\\\''],
    ['js', '\\"'],
    ['js', '$a$'],
    ['js', '1_'],
    ['js', '1.'],
    ['sh', '\'\\"'],
    ['js', 'const a = "b" // c\n'],
  ] as const) {
    const code = `\`${part.repeat(1_000_000 / part.length)}`
    const before = process.cpuUsage()
    toTokens(lang, code)
    expect(process.cpuUsage(before).user / 1000, part).toBeLessThan(1000)
  }
})
