import { AI_STATUSES } from '../../shared/team/work-status'
import { list, object, oneOf, TEXT } from './json-schema'

const SHOWN = {
  ...TEXT,
  description: 'Shown to people. Never include member ids, session ids, file or function names.',
}

/** The form in which the reader of a team's work status has to answer. */
export const WORK_STATUS_SCHEMA = object({
  rows: list(
    object({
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
  ),
})

function orNull(schema: object) {
  return { anyOf: [schema, { type: 'null' }] }
}
