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

/** What is written is held. `chosen`: what the user has said of it; null as long as they haven't. */
export function holdsWords(card: CardData, chosen: boolean | null): boolean {
  // One that was never started can do nothing else.
  return card.state === 'pending' || (chosen ?? card.pendingCount > card.sentCount)
}

/** What is written can answer a question. What is held goes to nobody. */
export function answersQuestion(card: CardData, holds: boolean): boolean {
  return card.awaitingPermission && isInTurn(card) && !holds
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
