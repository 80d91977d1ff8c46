import type { AppState } from './app-state'
import { updateSession } from './update-session'

export const noHandoff = {
  /** The worktree had changes that a new session wouldn't see, when the handoff was asked for. */
  handoffDirty: false,
}

export const handoffChanges = {
  handoffDirty(state: AppState, { id, dirty }: { id: string; dirty: boolean }): AppState {
    return updateSession(state, id, () => ({ handoffDirty: dirty }))
  },
}
