import { hasAgentTask } from '../../shared/session/activity'
import type { CardData } from '../../shared/session/card'
import { asideWork, countsAsPending, isBurning, isWaiting } from '../../shared/session/card-rules'

/** Counts sessions, except `parallel`, which counts tasks. */
export interface OverviewTotals {
  all: number
  running: number
  background: number
  parallel: number
  aside: number
  waiting: number
  preparing: number
  pending: number
}

/** `cards`: all there are, whatever the list is filtered by. */
export function toOverviewTotals(cards: CardData[]): OverviewTotals {
  const staying = cards.filter(card => !card.removing)
  const resting = staying.filter(
    card => card.state === 'background' && !hasAgentTask(card.backgroundTasks),
  )
  return {
    all: cards.length,
    running: cards.filter(isBurning).length,
    background: resting.length,
    parallel: staying.reduce((sum, card) => sum + card.backgroundTasks.length, 0),
    aside: cards.filter(card => asideWork(card) !== null).length,
    waiting: cards.filter(isWaiting).length,
    preparing: staying.filter(card => card.preparing).length,
    pending: cards.filter(countsAsPending).length,
  }
}
