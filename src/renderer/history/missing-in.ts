import { type RecordedEvent, UNRECORDED_SEQ } from '../../shared/session/events'

/** Which of the events pushed while a history was on its way don't stand in it. */
export function missingIn(past: RecordedEvent[], pushed: RecordedEvent[]): RecordedEvent[] {
  // The user waits, and 100,000 numbers take their time.
  if (pushed.length === 0) return pushed
  const known = new Set(past.map(({ seq }) => seq))
  // It is no number: all events that could not be written carry it.
  known.delete(UNRECORDED_SEQ)
  return pushed.filter(({ seq }) => !known.has(seq))
}
