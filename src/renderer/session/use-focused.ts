import type { CardData } from '../../shared/session/card'
import { emptySession, type SessionView } from '../store/session-view'
import { shownCard } from '../store/shown-card'
import { useStore } from '../store/use-store'

/** The card of the session on the screen; null while the list is drawn. */
export function useShownCard(): CardData | null {
  return useStore(shownCard)
}

/** One thing of a session's view; that of an untouched session before it is tracked. */
export function useSessionView<T>(id: string, select: (view: SessionView) => T): T {
  return useStore(state => select(state.sessions[id] ?? emptySession))
}
