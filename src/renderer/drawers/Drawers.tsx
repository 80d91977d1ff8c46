import type { ComponentType } from 'react'
import { GithubDrawer } from '../github/GithubDrawer'
import { SettingsDrawer } from '../settings/SettingsDrawer'
import type { Drawer } from '../store/drawers'
import { useStore } from '../store/use-store'
import { WorkBoardDrawer } from '../team/WorkBoardDrawer'
import { TrashDrawer } from '../trash/TrashDrawer'
import { WorktimeDrawer } from '../worktime/WorktimeDrawer'

/** What can stand at the right, over any screen. */
const DRAWERS: Record<Drawer['name'], ComponentType> = {
  settings: SettingsDrawer,
  trash: TrashDrawer,
  workBoard: WorkBoardDrawer,
  github: GithubDrawer,
  worktime: WorktimeDrawer,
}

export function Drawers() {
  const name = useStore(state => state.drawer?.name)
  const Open = name && DRAWERS[name]
  return Open ? <Open /> : null
}
