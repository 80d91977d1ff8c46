import type { AppState } from './app-state'
import { onlyDrawer } from './drawers'
import { markSubSeen } from './sub-session'

/** Which session is on the screen. */
export const focusChanges = {
  focus(state: AppState, { id }: { id: string | null }): AppState {
    if (id === null) return state.focusedId === null ? state : { ...state, focusedId: null }
    // A dialog left open behind a session would stand there again on the way back.
    const next = { ...state, focusedId: id, openedId: id, picking: false }
    const { drawer } = state
    const leaves = drawer?.name === 'trash' || drawer?.name === 'worktime'
    const alone = onlyDrawer(next, leaves ? null : drawer)
    return alone.sessions[id]?.subOpen ? markSubSeen(alone, id) : alone
  },
}
