import type { AppState } from './app-state'
import { updateSession } from './update-session'

interface HandoffDraft {
  /** What the user wrote for a handoff that hasn't begun. */
  text: string
  /** The worktree had changes that a new session wouldn't see. */
  dirty: boolean
}

export const noHandoff: { handoff: HandoffDraft } = { handoff: { text: '', dirty: false } }

/** What is to be handed over stays with its session until another one has it. */
export const handoffChanges = {
  handoffText(state: AppState, { id, text }: { id: string; text: string }): AppState {
    const memo = state.viewMemos[id]
    const write = ({ handoff }: { handoff: HandoffDraft }) => ({ handoff: { ...handoff, text } })
    // What was handed over must not wait there to be handed over once more.
    return memo
      ? { ...state, viewMemos: { ...state.viewMemos, [id]: { ...memo, ...write(memo) } } }
      : updateSession(state, id, write)
  },

  handoffDirty(state: AppState, { id, dirty }: { id: string; dirty: boolean }): AppState {
    return updateSession(state, id, ({ handoff }) => ({ handoff: { ...handoff, dirty } }))
  },
}
