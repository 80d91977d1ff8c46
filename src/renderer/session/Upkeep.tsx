import { useEffect } from 'react'
import { refreshPending } from '../bridge/session-data'
import { isPeeking } from '../store/shown-card'
import { useDispatch, useStore } from '../store/use-store'
import { useShownCard } from './use-focused'
import { useSeenWhileVisible } from './use-seen-while-visible'

/** Keeps what is known of the session on the screen in step with its card. Draws nothing. */
export function Upkeep() {
  const card = useShownCard()
  const peeking = useStore(isPeeking)
  useSeenWhileVisible(peeking ? null : card)
  useHeldNotes(card?.sessionId ?? null, card ? `${card.pendingCount} ${card.goingCount}` : '')
  return null
}

/** The main process changes held notes by itself too, as a handoff does. */
function useHeldNotes(id: string | null, onCard: string): void {
  const dispatch = useDispatch()
  const here = useStore(state => {
    const notes = id ? state.sessions[id]?.pending : null
    return notes ? `${notes.length} ${notes.filter(note => note.goes).length}` : null
  })
  useEffect(() => {
    // Before they were read for the first time, that reading is on its way.
    if (id === null || here === null || here === onCard) return
    refreshPending(id, dispatch).catch(() => {})
  }, [id, here, onCard, dispatch])
}
