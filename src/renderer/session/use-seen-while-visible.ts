import { useEffect } from 'react'
import type { CardData } from '../../shared/session/card'

/**
 * A reply counts as seen when it arrives before the user's eyes; with another application in front,
 * once the window is back. `card`: the session that the user opened, if one is on the screen.
 */
export function useSeenWhileVisible(card: CardData | null): void {
  const id = card && card.unseenTurns > 0 ? card.sessionId : null
  useEffect(() => {
    if (id === null) return
    const markSeen = () => {
      window.quorl.markSeen(id).catch(() => {})
    }
    if (document.hasFocus()) markSeen()
    window.addEventListener('focus', markSeen)
    return () => window.removeEventListener('focus', markSeen)
  }, [id])
}
