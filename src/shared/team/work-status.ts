/** How a piece of work stands, as a model reads it from a manager's conversation. */
export const AI_STATUSES = [
  'humanDecision',
  'humanToSend',
  'unconfirmed',
  'external',
  'blocked',
  'working',
] as const
export type AiStatus = (typeof AI_STATUSES)[number]
