import { type AppState, initialState } from './app-state'
import { CHANGES } from './changes'
import { settleRoom } from './rooms'
import { settleScreen } from './session-screen'

type Changes = typeof CHANGES

/** `type` names the change; the other fields are what it takes. */
export type StoreAction = {
  [Type in keyof Changes]: { type: Type } & Fields<Changes[Type]>
}[keyof Changes]

type Fields<Change> = Change extends (state: AppState, fields: infer All) => AppState ? All : never

export type Dispatch = (action: StoreAction) => void

/** Answers the very state it was given when nothing changes. */
function reducer(state: AppState, action: StoreAction): AppState {
  const change = CHANGES[action.type] as (state: AppState, fields: StoreAction) => AppState
  const next = change(state, action)
  return next === state ? state : settleRoom(settleScreen(next))
}

/** Holds the window's one state and tells whoever listens that it is another. */
export class Store {
  #state: AppState
  #listeners = new Set<() => void>()

  constructor(state: AppState = initialState) {
    this.#state = state
  }

  // Both are handed around on their own.
  readonly getState = (): AppState => this.#state

  readonly dispatch: Dispatch = action => {
    const state = reducer(this.#state, action)
    if (state === this.#state) return
    this.#state = state
    for (const listener of [...this.#listeners]) listener()
  }

  /** Gives back what ends it. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }
}
