import type { ReactNode } from 'react'
import type { Room } from '../../shared/rooms/rooms'
import { SideFoot } from '../foot/SideFoot'
import { SessionInside } from '../inside/SessionInside'
import { RepoPicker } from '../new-session/RepoPicker'
import { shownCard } from '../store/shown-card'
import { useDispatch, useStore } from '../store/use-store'
import { InsideSide } from './InsideSide'
import { RoomSwitch } from './RoomSwitch'
import { SessionsMain } from './SessionsMain'
import { SessionsSide } from './SessionsSide'
import { Shell } from './Shell'
import { TeamHome } from './TeamHome'
import { TeamSession } from './TeamSession'
import { TeamSide } from './TeamSide'

/** The window in the new layout. */
export function NextApp() {
  const room = useStore(state => state.room)
  const inside = useStore(state => shownCard(state) !== null)
  const picking = useStore(state => state.picking)
  const dispatch = useDispatch()
  const { list, main } = slotsOf(room, inside)
  return (
    <>
      <Shell
        room={room}
        inside={inside}
        side={
          <>
            <RoomSwitch />
            {list}
            <SideFoot />
          </>
        }
        main={main}
      />
      {picking && <RepoPicker onClose={() => dispatch({ type: 'picking', open: false })} />}
    </>
  )
}

/** What stands in the left column, and what in the middle. */
function slotsOf(room: Room, inside: boolean): { list: ReactNode; main: ReactNode } {
  if (room === 'team') return { list: <TeamSide />, main: inside ? <TeamSession /> : <TeamHome /> }
  return inside
    ? { list: <InsideSide />, main: <SessionInside /> }
    : { list: <SessionsSide />, main: <SessionsMain /> }
}
