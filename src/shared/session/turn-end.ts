import type { EventOf } from './events'

/** What everyone who waits for the end of a turn is told. */
export interface TurnEnd {
  event: EventOf<'result'>
  /** The model answered nothing: a command needed none, or the turn was stopped before. */
  empty: boolean
  /** The user owes an answer: a question is open, or a mail waits to be sent or told. */
  asked: boolean
  /** Work that the turn started still runs, and nobody is asked anything. */
  background: boolean
  normal: boolean
}
