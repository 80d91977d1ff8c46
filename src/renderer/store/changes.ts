import { applicationChanges } from './application'
import { briefChanges } from './briefs'
import { cardChanges } from './cards'
import { changesTabChanges } from './changes-tab'
import { drawerChanges } from './drawers'
import { focusChanges } from './focus'
import { handoffChanges } from './handoff'
import { repoSettingsChanges } from './repo-settings'
import { repoTabChanges } from './repo-tabs'
import { roomChanges } from './rooms'
import { sessionScreenChanges } from './session-screen'
import { sessionChanges } from './sessions'
import { subSessionChanges } from './sub-session'
import { trashChanges } from './trash'

/** Every change of the state, by name. */
export const CHANGES = {
  ...cardChanges,
  ...repoTabChanges,
  ...focusChanges,
  ...roomChanges,
  ...sessionScreenChanges,
  ...sessionChanges,
  ...changesTabChanges,
  ...subSessionChanges,
  ...briefChanges,
  ...handoffChanges,
  ...drawerChanges,
  ...repoSettingsChanges,
  ...trashChanges,
  ...applicationChanges,
}
