import { DRAWERS } from '../drawers/Drawers'
import { SetupButton, TrashButton, WorktimeButton } from '../overview/BandButtons'

/** The foot of the left column, on every screen of the new layout. */
export function SideFoot() {
  return (
    <div>
      {DRAWERS.settings && <SetupButton />}
      {DRAWERS.trash && <TrashButton />}
      {DRAWERS.worktime && <WorktimeButton />}
    </div>
  )
}
