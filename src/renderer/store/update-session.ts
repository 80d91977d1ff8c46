import type { AppState } from './app-state'
import type { SessionView } from './session-view'

/** The one way to write into a session's view: a session that isn't tracked gets none by it. */
export function updateSession(
  state: AppState,
  id: string,
  change: (view: SessionView) => Partial<SessionView>,
): AppState {
  const view = state.sessions[id]
  if (!view) return state
  const changed = change(view)
  const same = Object.entries(changed).every(
    ([key, value]) => view[key as keyof SessionView] === value,
  )
  return same ? state : { ...state, sessions: { ...state.sessions, [id]: { ...view, ...changed } } }
}
