import { noApplication } from './application'
import { noCards } from './cards'
import { noDrawers } from './drawers'
import { noFocus } from './focus'
import { noRepoSettings } from './repo-settings'
import { noRepoTabs } from './repo-tabs'
import { noRooms } from './rooms'
import { noSessionScreen } from './session-screen'
import { noSessions } from './sessions'
import { noTrash } from './trash'

/** The fields of every feature with their first values. Each stands in the feature's own file. */
export const initialState = {
  ...noCards,
  ...noRepoTabs,
  ...noFocus,
  ...noRooms,
  ...noSessionScreen,
  ...noSessions,
  ...noDrawers,
  ...noRepoSettings,
  ...noTrash,
  ...noApplication,
}

/** Everything the window knows. It is never changed in place: whatever is new is a new object. */
export type AppState = typeof initialState
