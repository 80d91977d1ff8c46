import { t } from '../i18n'
import type { CardData } from './card'
import { isAsked, isBetweenTurns } from './card-rules'

/**
 * Why this session can't hand over now; null when it can. Only a session at rest has a conversation
 * that stays where the copy was made.
 */
export function handoffBlock(card: CardData): string | null {
  if (card.handingOff) return t.session.handoff.busy
  if (isAsked(card)) return t.session.handoff.asked
  return isBetweenTurns(card) ? null : t.session.handoff.notIdle
}
