import type { AppState } from './app-state'

export const repoTabChanges = {
  repoTabOrder(state: AppState, { order }: { order: string[] }): AppState {
    return { ...state, repoTabOrder: order }
  },
}
