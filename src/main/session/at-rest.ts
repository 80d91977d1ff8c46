import { isAsked, isBetweenTurns } from '../../shared/session/card-rules'
import type { SessionRuntime } from './runtime'

export function isAtRest({ card }: SessionRuntime): boolean {
  return isBetweenTurns(card) && !isAsked(card)
}

/** The next word is its own turn's, or the user's. */
export function isBusy({ record, card }: SessionRuntime): boolean {
  return record.state === 'running' || record.state === 'starting' || isAsked(card)
}
