import { isAsked, isHandedBack } from '../../shared/session/card-rules'
import type { SessionRuntime } from './runtime'

/** What goes on in the background without an agent, such as a server, may run on. */
export function isAtRest({ record, card }: SessionRuntime): boolean {
  return (record.state === 'waiting_input' || isHandedBack(card)) && !isAsked(card)
}

/** The next word is its own turn's, or the user's. */
export function isBusy({ record, card }: SessionRuntime): boolean {
  return record.state === 'running' || record.state === 'starting' || isAsked(card)
}
