import type { TrashSnapshot } from '../../shared/trash'
import type { AppState } from './app-state'

interface TrashState {
  /** Null until it is known. */
  trash: TrashSnapshot | null
}

export const noTrash: TrashState = { trash: null }

export const trashChanges = {
  /** `initial`: the answer to the question at start, which may arrive after something newer. */
  trash(
    state: AppState,
    { trash, initial = false }: { trash: TrashSnapshot; initial?: boolean },
  ): AppState {
    return initial && state.trash ? state : { ...state, trash }
  },
}
