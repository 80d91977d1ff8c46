import { isTeamVerb, type TeamVerb } from '../team/verbs'

/** One `vantrel` call, as far as the screen needs it. */
export type TeamCall = { verb: TeamVerb; target: string | null; question: string | null }

const VANTREL = /^\s*vantrel\s/
const CALL = /^\s*vantrel\s+(\S+)(?:\s+([\s\S]*))?$/
const QUOTED = /"[^"]*"|'[^']*'/g
const FIRST_ARGUMENT = /^("[^"]*"|'[^']*'|\S+)(?:\s+([\s\S]*))?$/

/**
 * Reads a shell command that is exactly one `vantrel` call of a team verb; null for anything else,
 * and for whatever is joined with other commands. Shell syntax is read only as far as that needs.
 */
export function parseTeamCall(raw: unknown): TeamCall | null {
  if (typeof raw !== 'string' || !VANTREL.test(raw)) return null
  const command = withoutRedirects(raw)
  const call = CALL.exec(command)
  if (!call || /[|;&]/.test(command.replace(QUOTED, ''))) return null
  const [, verb = '', rest = ''] = call
  if (!isTeamVerb(verb)) return null
  const args = rest.trim()

  if (verb === 'sessions') return { verb, target: null, question: null }
  if (verb === 'report') return { verb, target: null, question: args === '' ? null : unquote(args) }
  const [, first, tail] = FIRST_ARGUMENT.exec(args) ?? []
  const target = first === undefined ? null : unquote(first)
  const asks = verb === 'ask' || verb === 'spawn' || verb === 'tell'
  return { verb, target, question: asks && tail !== undefined ? unquote(tail) : null }
}

const REDIRECT = /^\d?>>?(?:&\d|[^\s'"&|;]+)$/
const REDIRECT_SIGN = /^\d?>>?$/
const REDIRECT_TARGET = /^(?:&\d|[^\s'"&|;]+)$/

/**
 * The command without the redirections at its end. Its words are walked once from the last one on:
 * as one pattern over the whole command this takes exponential time.
 */
function withoutRedirects(command: string): string {
  const words = [...command.matchAll(/\S+/g)]
  let end = command.length
  // Whether all from the next word on, and from the one after it, is redirections.
  let fromNext = true
  let fromSecond = false
  for (let i = words.length - 1; i > 0 && (fromNext || fromSecond); i--) {
    const word = words[i]?.[0] ?? ''
    const next = words[i + 1]?.[0] ?? ''
    const redirects: boolean =
      (fromNext && REDIRECT.test(word)) ||
      (fromSecond && REDIRECT_SIGN.test(word) && REDIRECT_TARGET.test(next))
    if (redirects) end = words[i]?.index ?? end
    fromSecond = fromNext
    fromNext = redirects
  }
  return command.slice(0, end)
}

function unquote(text: string): string {
  const word = text.trim()
  const quote = word[0]
  return word.length >= 2 && (quote === '"' || quote === "'") && word.endsWith(quote)
    ? word.slice(1, -1)
    : word
}

const SHELL_NOISE = /^\s*(?:Exit code \d+\s*$|curl: \(\d+\) )/

/**
 * The reply of a `vantrel` call without what the shell put around a refusal. When nothing else was
 * said, the shell's lines are the only clue and stay.
 */
export function teamOutput(content: string): string {
  const lines = content.split('\n').filter(line => !SHELL_NOISE.test(line))
  return lines.join('\n').trim() || content
}

/** The call was only held: it takes effect when the other session's turn ends. */
export function isLater(reply: string): boolean {
  return reply.trimStart().startsWith('⏳')
}
