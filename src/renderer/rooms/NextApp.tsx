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

/** The window in the new layout. */
export function NextApp() {
  const inside = useStore(state => shownCard(state) !== null)
  const picking = useStore(state => state.picking)
  const dispatch = useDispatch()
  return (
    <>
      <Shell
        inside={inside}
        side={
          <>
            <RoomSwitch />
            {inside ? <InsideSide /> : <SessionsSide />}
            <SideFoot />
          </>
        }
        main={inside ? <SessionInside /> : <SessionsMain />}
      />
      {picking && (
        <RepoPicker
          initialQuery=""
          group={null}
          onClose={() => dispatch({ type: 'picking', open: false })}
        />
      )}
    </>
  )
}
