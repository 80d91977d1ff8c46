import { useRef } from 'react'
import type { ChatHit } from '../../../shared/chat-search'
import type { ChatRows } from '../chat-rows'
import type { VirtualRows } from '../use-virtual-rows'
import { isSameHit } from './choose-hit'
import { scrollToHit } from './scroll-to-hit'

/** Each move may draw rows that are higher than expected, and the hit moves with them. */
const MAX_TRIES = 12

/** Moves the conversation to a hit, in as many steps as the rows on the way need. */
export function useWayToHit(rows: VirtualRows, chatRows: ChatRows) {
  const way = useRef<{ hit: ChatHit; tries: number; smooth: boolean } | null>(null)

  const isDrawn = ({ itemId }: ChatHit): boolean =>
    Boolean(rows.column.current?.querySelector(`[data-find-item="${CSS.escape(itemId)}"]`))

  /** One jump: on a long smooth way every row that is measured would move the aim. */
  const jumpNear = (hit: ChatHit) => {
    const box = rows.box.current
    if (!box) return
    box.scrollTop = Math.max(0, rows.offsets[chatRows.rowOf(hit.at)]! - box.clientHeight / 3)
    rows.syncView()
  }

  return {
    begin(hit: ChatHit): void {
      rows.startJump()
      const drawn = isDrawn(hit)
      way.current = { hit, tries: 0, smooth: drawn }
      if (!drawn) jumpNear(hit)
    },
    /** The next step, to where the hit is drawn by now. Says whether to look again after it. */
    goOn(hit: ChatHit | null, target: Range | Element | null): boolean {
      const state = way.current
      if (!state || !hit || !isSameHit(state.hit, hit)) return false
      if (state.tries === MAX_TRIES) {
        way.current = null
        return false
      }
      state.tries += 1
      if (!target) {
        // The rows that are drawn there ask for the next step by themselves.
        if (!isDrawn(hit)) jumpNear(hit)
        return false
      }
      if (!scrollToHit(rows.box.current!, target, state.smooth)) return true
      way.current = null
      return false
    },
    end(): void {
      rows.endJump()
      way.current = null
    },
  }
}
