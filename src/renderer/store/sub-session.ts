import type { RecordedEvent } from '../../shared/session/events'
import type { SubSessionView, SubState } from '../../shared/session/sub-session'
import type { AppState } from './app-state'
import { onlyDrawer } from './drawers'
import { updateSession } from './update-session'

/** `unread` counts what came while the branch wasn't in front of the user. */
export interface SubBranch extends SubSessionView {
  unread: number
}

export const noSub: { sub: SubBranch | null; subOpen: boolean } = { sub: null, subOpen: false }

/** The read-only branch of a session, and its drawer. */
export const subSessionChanges = {
  subOpened(state: AppState, { id, result }: { id: string; result: SubSessionView }): AppState {
    const { events, state: now, forkedAtTurn, error } = result
    return updateSession(state, id, () => ({
      sub: { events, state: now, forkedAtTurn, error, unread: 0 },
    }))
  },

  subAppend(state: AppState, { id, recorded }: { id: string; recorded: RecordedEvent }): AppState {
    return updateSession(state, id, ({ sub }) => {
      if (!sub || sub.events.some(({ seq }) => seq === recorded.seq)) return {}
      const unread = isWatchingSub(state, id) ? sub.unread : sub.unread + 1
      return { sub: { ...sub, events: [...sub.events, recorded], unread } }
    })
  },

  /** `disposed`: the branch is gone, with everything said in it. */
  subState(
    state: AppState,
    { id, state: now, disposed }: { id: string; state: SubState; disposed: boolean },
  ): AppState {
    return updateSession(state, id, ({ sub }) => {
      if (disposed) return { sub: null, subOpen: false }
      return sub && sub.state !== now ? { sub: { ...sub, state: now } } : {}
    })
  },

  /** The brief's drawer stands in the same place. */
  subDrawer(state: AppState, { id, open }: { id: string; open: boolean }): AppState {
    if (!open) return updateSession(state, id, () => ({ subOpen: false }))
    return updateSession(markSubSeen(onlyDrawer(state, null), id), id, () => ({
      subOpen: true,
      briefOpen: null,
    }))
  },
}

/** In front of the user: the drawer alone says little, it stays open while another session is shown. */
export function isWatchingSub(state: AppState, id: string): boolean {
  return state.focusedId === id && state.sessions[id]?.subOpen === true
}

export function markSubSeen(state: AppState, id: string): AppState {
  return updateSession(state, id, ({ sub }) =>
    sub && sub.unread > 0 ? { sub: { ...sub, unread: 0 } } : {},
  )
}
