import { useEffect, useMemo } from 'react'
import { moveTeamRow, teamSideRows, toTeams } from '../../shared/rooms/team-room'
import { useDispatch, useStore } from '../store/use-store'

/** The teams as the user has put them. They can be moved once the saved order has been read. */
export function useTeamOrder() {
  const cards = useStore(state => state.cards)
  const order = useStore(state => state.teamOrder)
  const dispatch = useDispatch()
  const unread = order === null

  useEffect(() => {
    if (!unread) return
    window.quorl.getTeamSideOrder().then(
      saved => dispatch({ type: 'teamOrder', order: saved }),
      () => {},
    )
  }, [unread, dispatch])

  return useMemo(() => {
    const rows = teamSideRows(toTeams(cards ?? []), order ?? [])
    if (!order) return { rows }
    return {
      rows,
      reorder(dragged: string, to: number) {
        const next = moveTeamRow(rows, dragged, to)
        dispatch({ type: 'teamOrder', order: next })
        // The main process says by itself when it can't be saved.
        window.quorl.setTeamSideOrder(next).catch(() => {})
      },
    }
  }, [cards, order, dispatch])
}
