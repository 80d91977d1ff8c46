import type { AppState } from './app-state'

interface RepoTabsState {
  /** The label of the chosen repository tab; empty for all. */
  repo: string
  /** The user's own order of the repository tabs; null until read, and none can be moved before. */
  repoTabOrder: string[] | null
}

export const noRepoTabs: RepoTabsState = { repo: '', repoTabOrder: null }

export const repoTabChanges = {
  repoTabOrder(state: AppState, { order }: { order: string[] }): AppState {
    return { ...state, repoTabOrder: order }
  },
}
