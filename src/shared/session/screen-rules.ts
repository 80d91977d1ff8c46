import { t } from '../i18n'
import { backgroundActivity } from './activity'
import type { CardData } from './card'
import type { Activity } from './snapshot'

/** Otherwise something else stands in the composer's place. */
export function hasComposer(card: CardData): boolean {
  return !card.preparing && !card.handingOff && card.state !== 'exited'
}

/** A turn is open, though it may wait for the user. */
export function isInTurn({ state }: Pick<CardData, 'state'>): boolean {
  return state === 'running' || state === 'waiting_permission'
}

/** What is written answers a question. What is held goes to nobody. */
export function answersQuestion(card: CardData, holds: boolean): boolean {
  return card.awaitingPermission && isInTurn(card) && !holds
}

/** Why nothing can be sent; null when it can. Notes can be held at any time, and questions answered. */
export function sendWaits(card: CardData, holds: boolean): string | null {
  if (holds || answersQuestion(card, holds)) return null
  if (card.state === 'starting' || card.settingUp) return t.chat.startWaits
  return card.state === 'running' || card.routing ? t.chat.sendWaits : null
}

/** The events alone don't tell of a start, or of what runs without a turn. */
export function shownActivity(card: CardData, told: Activity | null): Activity | null {
  switch (card.state) {
    case 'starting':
      return { kind: 'starting' }
    case 'running':
      return told ?? { kind: 'thinking' }
    case 'background':
      return backgroundActivity(card.backgroundTasks)
  }
  if (card.settingUp) return { kind: 'setup', progress: card.setupProgress }
  return card.routing ? { kind: 'routing' } : null
}
