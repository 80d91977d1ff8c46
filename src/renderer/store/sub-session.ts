import { GrowingList } from '../../shared/growing-list'
import type { RecordedEvent } from '../../shared/session/events'
import type { SubSessionView, SubState } from '../../shared/session/sub-session'
import type { AppState } from './app-state'
import { onlyDrawer } from './drawers'
import { updateSession } from './update-session'

interface SubBranch extends Omit<SubSessionView, 'events'> {
  events: GrowingList<RecordedEvent>
  /** What came while the branch wasn't in front of the user. */
  unread: number
  /** Counts the branches of the session: their rows have the same names, and nothing in common. */
  nth: number
  /** What the rows of this one remember, written in place. */
  rowMemory: Map<string, unknown>
}

export const noSub: { sub: SubBranch | null; subOpen: boolean } = { sub: null, subOpen: false }

/** The read-only branch of a session, and its drawer. */
export const subSessionChanges = {
  subOpened(state: AppState, { id, result }: { id: string; result: SubSessionView }): AppState {
    const { events, state: now, forkedAtTurn, error } = result
    return updateSession(state, id, ({ sub }) => {
      // Only the opening was refused: the branch that is there lives on, with all that was said in it.
      if (sub && sub.forkedAtTurn >= 0 && forkedAtTurn < 0) return { sub: { ...sub, error } }
      // A new branch begins with one row at most.
      const same = sub !== null && events.length >= sub.events.length
      return {
        sub: {
          events: GrowingList.of(events),
          state: now,
          forkedAtTurn,
          error,
          unread: 0,
          nth: same ? sub.nth : (sub?.nth ?? 0) + 1,
          rowMemory: same ? sub.rowMemory : new Map(),
        },
      }
    })
  },

  subAppend(state: AppState, { id, recorded }: { id: string; recorded: RecordedEvent }): AppState {
    return updateSession(state, id, ({ sub }) => {
      if (!sub || recorded.seq <= (sub.events.at(-1)?.seq ?? -1)) return {}
      const unread = isWatchingSub(state, id) ? sub.unread : sub.unread + 1
      return { sub: { ...sub, events: sub.events.append([recorded]), unread } }
    })
  },

  /** `disposed`: the branch is gone, with everything said in it. */
  subState(
    state: AppState,
    { id, state: now, disposed }: { id: string; state: SubState; disposed: boolean },
  ): AppState {
    return updateSession(state, id, ({ sub }) => {
      if (disposed) return { sub: null, subOpen: false }
      // With the next step of the branch, a refusal is an old story.
      return sub && sub.state !== now ? { sub: { ...sub, state: now, error: null } } : {}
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
function isWatchingSub(state: AppState, id: string): boolean {
  return state.focusedId === id && state.sessions[id]?.subOpen === true
}

export function markSubSeen(state: AppState, id: string): AppState {
  return updateSession(state, id, ({ sub }) =>
    sub && sub.unread > 0 ? { sub: { ...sub, unread: 0 } } : {},
  )
}
