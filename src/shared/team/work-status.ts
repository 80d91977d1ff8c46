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

const TEXT = { type: 'string' }
const SHOWN = {
  ...TEXT,
  description: 'Shown to people. Never include member ids, session ids, file or function names.',
}

/** The form in which the reader of a team's work status has to answer. */
export const WORK_STATUS_SCHEMA = object({
  rows: {
    type: 'array',
    items: object({
      title: SHOWN,
      ref: orNull(object({ kind: oneOf(['member', 'pr']), id: TEXT })),
      status: oneOf(AI_STATUSES),
      who: orNull(SHOWN),
      where: orNull(TEXT),
      next: SHOWN,
      since: orNull(TEXT),
      due: orNull(TEXT),
      evidenceTurn: orNull({ type: 'integer' }),
    }),
  },
})

/** Every field is required. */
function object(properties: Record<string, object>) {
  return { type: 'object', properties, required: Object.keys(properties) }
}

function orNull(schema: object) {
  return { anyOf: [schema, { type: 'null' }] }
}

function oneOf(values: readonly string[]) {
  return { type: 'string', enum: values }
}
