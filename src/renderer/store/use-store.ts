import { createContext, useContext, useSyncExternalStore } from 'react'
import type { AppState } from './app-state'
import type { Dispatch, Store } from './store'

export const StoreContext = createContext<Store | null>(null)

function useStoreObject(): Store {
  const store = useContext(StoreContext)
  if (!store) throw new Error('This is drawn outside of the window’s store')
  return store
}

/**
 * Reads one thing and draws the component again when that thing changes, and only then. `select`
 * answers something that stands in the state; what has to be computed from it is computed outside.
 */
export function useStore<T>(select: (state: AppState) => T): T {
  const store = useStoreObject()
  return useSyncExternalStore(store.subscribe, () => select(store.getState()))
}

/** For whoever needs the state at the moment of a press, and not to be drawn again by it. */
export function useGetState(): () => AppState {
  return useStoreObject().getState
}

/** Stays the same function. */
export function useDispatch(): Dispatch {
  return useStoreObject().dispatch
}
