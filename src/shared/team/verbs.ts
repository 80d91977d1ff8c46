/** What stands behind a verb of the `vantrel` command. */
interface VerbWords {
  /** Text from the next word on. Else that one names a session or a sub-verb. */
  text?: true
  /**
   * The sub-verbs that read standard input, '' for the verb alone. Any other would wait for it for
   * ever, and gets none.
   */
  input?: readonly string[]
}

/** These act on sessions. */
const TEAM_VERBS = {
  sessions: { text: true },
  show: {},
  ask: {},
  spawn: {},
  tell: {},
  report: { text: true },
  remove: {},
  stop: {},
  approve: {},
} satisfies Record<string, VerbWords>

/** These are answered by the books of other features. */
const FORWARDED_VERBS = {
  rule: { input: ['set'] },
  memory: { input: ['add', 'set'] },
  instructions: {},
  mail: { input: ['draft', 'label'] },
  style: { input: ['set'] },
  compose: { text: true, input: [''] },
  read: { text: true },
  memo: {},
  history: {},
  'review-stats': {},
} satisfies Record<string, VerbWords>

/** Every verb: the command itself reads its words by this table. */
export const VERBS: Readonly<Record<string, VerbWords>> = {
  help: { text: true },
  ...TEAM_VERBS,
  ...FORWARDED_VERBS,
}

export type TeamVerb = keyof typeof TEAM_VERBS

export type ForwardedVerb = keyof typeof FORWARDED_VERBS

export function isTeamVerb(verb: string): verb is TeamVerb {
  return Object.hasOwn(TEAM_VERBS, verb)
}
