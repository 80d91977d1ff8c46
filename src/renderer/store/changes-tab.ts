import type { DiffFile } from '../../shared/git/diff'
import {
  type AppState,
  type CarryoutView,
  type CommitDiffView,
  type CommitsView,
  type Station,
  updateSession,
} from './app-state'

/** What a session's changes tab shows, and the user's place in it. */
export const changesTabChanges = {
  diff(
    state: AppState,
    { id, files, notice }: { id: string; files: DiffFile[]; notice: string | null },
  ): AppState {
    return updateSession(state, id, () => ({ diff: files, diffError: null, diffNotice: notice }))
  },

  /** The last diff that could be read stays. */
  diffError(state: AppState, { id, message }: { id: string; message: string }): AppState {
    return updateSession(state, id, () => ({ diffError: message }))
  },

  carryout(state: AppState, { id, view }: { id: string; view: CarryoutView }): AppState {
    return updateSession(state, id, () => ({ carryout: view }))
  },

  commits(state: AppState, { id, view }: { id: string; view: CommitsView }): AppState {
    return updateSession(state, id, () => ({ commits: view }))
  },

  commitDiff(
    state: AppState,
    { id, sha, view }: { id: string; sha: string; view: CommitDiffView },
  ): AppState {
    return updateSession(state, id, ({ commitDiffs }) => ({
      commitDiffs: { ...commitDiffs, [sha]: view },
    }))
  },

  station(state: AppState, { id, station }: { id: string; station: Station | null }): AppState {
    return updateSession(state, id, () => ({ station, commitOpen: null }))
  },

  /** Folds the commit again when it is the open one. */
  commitOpen(state: AppState, { id, sha }: { id: string; sha: string }): AppState {
    return updateSession(state, id, ({ commitOpen }) => ({
      commitOpen: commitOpen === sha ? null : sha,
    }))
  },
}
