import type { CardData } from '../../shared/session/card'
import { useDispatch, useStore } from '../store/use-store'

/** The board of the manager on the screen; null for any other session. */
export function useWorkBoard({ teamRole, removing, workBoard }: CardData) {
  const open = useStore(state => state.drawer?.name === 'workBoard')
  const dispatch = useDispatch()
  if (teamRole !== 'manager' || removing) return null
  return {
    open,
    needsYou: (workBoard?.board.columns.turn.length ?? 0) > 0,
    toggle: () => dispatch({ type: 'drawer', drawer: open ? null : { name: 'workBoard' } }),
  }
}
