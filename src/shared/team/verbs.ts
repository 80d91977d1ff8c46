/** The verbs of the `vantrel` command that act on sessions. */
const TEAM_VERBS = [
  'sessions',
  'show',
  'ask',
  'spawn',
  'tell',
  'report',
  'remove',
  'stop',
  'approve',
] as const

export type TeamVerb = (typeof TEAM_VERBS)[number]

export function isTeamVerb(verb: string): verb is TeamVerb {
  return (TEAM_VERBS as readonly string[]).includes(verb)
}
