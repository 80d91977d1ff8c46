import type { CardData } from '../../shared/session/card'
import {
  isAtWork,
  isLimitHeld,
  isResumable,
  shouldStayAwake,
} from '../../shared/session/card-rules'
import type { ClamshellStatus } from '../../shared/shell/clamshell'
import type { UpdateStatus } from '../../shared/shell/update'

/** What there is to say about the application as a whole. */
export interface Notices {
  update: UpdateStatus | null
  /** Sessions that an installation would interrupt. */
  running: number
  stopped: CardData[]
  limitHeld: CardData[]
  clamshell: ClamshellStatus | null
  stayAwake: boolean
}

/** `cards`: all there are, whatever the list is filtered by. */
export function toNotices(
  cards: CardData[],
  update: UpdateStatus | null,
  clamshell: ClamshellStatus | null,
): Notices {
  return {
    update,
    running: cards.filter(isAtWork).length,
    stopped: cards.filter(isResumable),
    limitHeld: cards.filter(isLimitHeld),
    clamshell,
    stayAwake: shouldStayAwake(cards),
  }
}
