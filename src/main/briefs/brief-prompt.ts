import { t } from '../../shared/i18n'
import { shorten } from '../../shared/long-text'
import type { SessionEvent } from '../../shared/session/events'
import type { Question } from '../../shared/session/questions'
import { FLAG, list, object, TEXT } from '../side-runs/json-schema'

const INSTRUCTIONS = { kind: 'user_echo', count: 8, length: 400 } as const
const LETTERS = { count: 6, length: 400 }
const ASSIGNMENT_LENGTH = 2000
const REPLIES = { kind: 'assistant_text', count: 6, length: 800 } as const
const MAX_LENGTH = 8000

/** Fields are written, and shown, in this order. */
export const BRIEF_SCHEMA = object({
  history: TEXT,
  questions: list(
    object({
      terms: list(object({ term: TEXT, meaning: TEXT })),
      options: list(
        object({
          label: TEXT,
          effect: TEXT,
          pros: list(TEXT),
          cons: list(TEXT),
          fit: TEXT,
          recommended: FLAG,
        }),
      ),
      reason: TEXT,
      reversible: FLAG,
      reversibleNote: TEXT,
    }),
  ),
})

/** Whether these events hold all that the materials need of a history. */
export function isEnoughForBrief(events: SessionEvent[]): boolean {
  return [INSTRUCTIONS, REPLIES].every(wanted => latest(events, wanted).length === wanted.count)
}

/**
 * All that the writer is told. No tool calls: they would teach it names that only the session knows.
 * What is too long loses its oldest replies first, then letters and instructions, and never the
 * assignment or the card.
 */
export function briefMaterials(
  repo: string,
  events: SessionEvent[],
  questions: Question[],
  /** What a team's manager has given the session to do. */
  assignment: string | null,
): string {
  const heads = t.prompt.brief.materials
  const said = latest(events, REPLIES)
  const asked = latest(events, INSTRUCTIONS).map(text => `- ${text}`)
  const task = assignment && shorten(assignment, ASSIGNMENT_LENGTH)
  const letters = lettersBeside(events, task ?? '')
  for (;;) {
    const text = [
      `## ${heads.repo}\n${repo}`,
      ...(task ? [`## ${heads.assignment}\n${task}`] : []),
      ...(task && asked.length === 0 ? [] : [`## ${heads.users}\n${asked.join('\n')}`]),
      ...(letters.length > 0 ? [`## ${heads.letters}\n${letters.join('\n')}`] : []),
      `## ${heads.says}\n${said.join('\n\n')}`,
      `## ${heads.question}\n${JSON.stringify(questions, null, 1)}`,
    ].join('\n\n')
    if (text.length <= MAX_LENGTH) return text
    if ((said.shift() ?? letters.shift() ?? asked.shift()) === undefined) return text
  }
}

function latest(
  events: SessionEvent[],
  { kind, count, length }: typeof INSTRUCTIONS | typeof REPLIES,
): string[] {
  return events
    .flatMap(event => (event.kind === kind ? shorten(event.text, length) : []))
    .slice(-count)
}

/** What its team has written to it, but for what the assignment says already. */
function lettersBeside(events: SessionEvent[], assignment: string): string[] {
  return events
    .flatMap(event => (event.kind === 'team_message' ? event.letters : []))
    .filter(({ text }) => !assignment.includes(text))
    .slice(-LETTERS.count)
    .map(({ fromTitle, text }) => `- ${fromTitle}: ${shorten(text, LETTERS.length)}`)
}
