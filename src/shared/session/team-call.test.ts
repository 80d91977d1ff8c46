import { describe, expect, test } from 'vitest'
import { parseTeamCall, teamOutput } from './team-call'

describe('a shell command that is one vantrel call', () => {
  test.each([
    ['vantrel sessions', 'sessions', null, null],
    ['vantrel ask 1a2b "Why; or not?" 2>&1', 'ask', '1a2b', 'Why; or not?'],
    ['vantrel ask 1a2b "Why?" > /dev/null 2>&1 ', 'ask', '1a2b', 'Why?'],
    ['vantrel tell 1a2b Do\nit >>out.txt 2>/dev/null', 'tell', '1a2b', 'Do\nit'],
    ["vantrel spawn 'New one' 'Do it'", 'spawn', 'New one', 'Do it'],
    ['vantrel show 1a2b more words', 'show', '1a2b', null],
    ['vantrel show', 'show', null, null],
    ["vantrel report 'a; b'", 'report', null, 'a; b'],
    ['vantrel report 2> log', 'report', null, null],
    // An unfinished redirection at the end is none.
    ['vantrel report a >', 'report', null, 'a >'],
  ])('%s', (command, verb, target, question) => {
    expect(parseTeamCall(command)).toEqual({ verb, target, question })
  })

  test.each([
    'vantrel ask 1a2b "Why?" | cat',
    'cd /repo && vantrel sessions',
    'vantrel report a 2>&1 b',
    'vantrel help',
    'vantrel > sessions',
    '/bin/vantrel sessions',
    undefined,
  ])('not %s', command => {
    expect(parseTeamCall(command)).toBeNull()
  })

  test.each([
    ['many redirections', `vantrel report${' >>a'.repeat(50_000)} |`],
    ['many signs', `vantrel report${' >'.repeat(100_000)}`],
    ['one long sign', `vantrel report ${'>'.repeat(200_000)}"`],
    ['many blanks', `vantrel report${' '.repeat(200_000)}"`],
    ['many quotes', `vantrel report ${'"\''.repeat(100_000)}`],
  ])('is read in one pass: %s', (_, command) => {
    // Its own time, whatever else the machine does.
    const start = process.cpuUsage()
    parseTeamCall(command)
    expect(process.cpuUsage(start).user).toBeLessThan(2_000_000)
  })
})

test.each([
  [
    'Exit code 22\ncurl: (22) The requested URL returned error: 400\nNo such session\n',
    'No such session',
  ],
  ['curl: (7) Failed to connect', 'curl: (7) Failed to connect'],
])('a refusal is shown without the noise around it: %j', (content, shown) => {
  expect(teamOutput(content)).toBe(shown)
})
