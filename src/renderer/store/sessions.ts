import { GrowingList } from '../../shared/growing-list'
import type { PendingNote } from '../../shared/session/card'
import type { RecordedEvent } from '../../shared/session/events'
import type { ComposerCommand } from '../../shared/session/slash-commands'
import { missingIn } from '../history/missing-in'
import { withoutResults } from '../row-memory/row-memory'
import type { AppState } from './app-state'
import { emptySession, type SessionView, type ViewMemo } from './session-view'
import { updateSession } from './update-session'

interface SessionsState {
  /** One entry for each tracked session: only these hold a conversation. */
  sessions: Readonly<Record<string, SessionView>>
  /** What is left of views that were dropped for space while their card stays. */
  viewMemos: Readonly<Record<string, ViewMemo>>
}

export const noSessions: SessionsState = { sessions: {}, viewMemos: {} }

/** The views of tracked sessions: their beginning and end, and the conversation. */
export const sessionChanges = {
  /** The only way to a view. What is remembered of an earlier one moves into it. */
  track(state: AppState, { id }: { id: string }): AppState {
    if (state.sessions[id]) return state
    const { [id]: memo, ...viewMemos } = state.viewMemos
    return {
      ...state,
      sessions: { ...state.sessions, [id]: { ...emptySession, rowMemory: new Map(), ...memo } },
      viewMemos: memo ? viewMemos : state.viewMemos,
    }
  },

  untrack(state: AppState, { id, remember }: { id: string; remember: boolean }): AppState {
    const { [id]: view, ...sessions } = state.sessions
    if (!view) return state
    if (!remember) return { ...state, sessions }
    const { station, commitOpen, briefOpen, briefs } = view
    const diff = commitOpen === null ? undefined : view.commitDiffs[commitOpen]
    const commitDiffs = commitOpen !== null && diff?.kind === 'ready' ? { [commitOpen]: diff } : {}
    const rowMemory = withoutResults(view.rowMemory)
    const memo = { station, commitOpen, commitDiffs, briefs, briefOpen, rowMemory }
    return { ...state, sessions, viewMemos: { ...state.viewMemos, [id]: memo } }
  },

  historyLoaded(state: AppState, { id, past }: { id: string; past: RecordedEvent[] }): AppState {
    return updateSession(state, id, ({ events }) => ({
      events: GrowingList.of(past).append(missingIn(past, events.slice())),
      whole: true,
      unreadable: null,
    }))
  },

  /** What is pushed is still to be read. */
  historyFailed(state: AppState, { id, message }: { id: string; message: string }): AppState {
    return updateSession(state, id, () => ({ whole: true, unreadable: message }))
  },

  chatAppend(state: AppState, { id, recorded }: { id: string; recorded: RecordedEvent }): AppState {
    return updateSession(state, id, ({ events }) => ({ events: events.append([recorded]) }))
  },

  pending(state: AppState, { id, notes }: { id: string; notes: PendingNote[] }): AppState {
    return updateSession(state, id, () => ({ pending: notes }))
  },

  slashCommands(
    state: AppState,
    { id, commands }: { id: string; commands: ComposerCommand[] },
  ): AppState {
    return updateSession(state, id, () => ({ commands }))
  },
}

/** The commit whose diff has to be read again when its session is tracked again. */
export function commitToRefetch(memo: ViewMemo | undefined): string | null {
  if (!memo?.commitOpen) return null
  return memo.commitDiffs[memo.commitOpen] ? null : memo.commitOpen
}
