import { type EventOf, isEmptyTurn, type SessionEvent } from './events'

/**
 * Whether these begin and end a turn in which nobody says anything. A resumed conversation can open
 * with one, and a command that needs no model can look the same.
 */
export function saysNothing(first: SessionEvent, next: SessionEvent): first is EventOf<'init'> {
  return first.kind === 'init' && next.kind === 'result' && isEmptyTurn(next) && !next.isError
}
