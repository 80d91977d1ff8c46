import { useEffect } from 'react'
import { useDispatch, useGetState } from '../store/use-store'

const MINUTE_MS = 60_000

/**
 * Keeps it true how long ago each session moved. Cards are pushed only when something happens: after a
 * quiet night, or hours inside one session, all of them would still stand at the minute of the last
 * event.
 */
export function useAges(): void {
  const dispatch = useDispatch()
  const getState = useGetState()
  useEffect(() => {
    const read = () => {
      const before = getState().cards
      window.quorl.listSessions().then(
        cards => {
          // What was pushed meanwhile is newer, and tells the ages too.
          if (getState().cards === before) dispatch({ type: 'cards', cards })
        },
        () => {},
      )
    }
    // At the start the list is on its way.
    if (getState().cards) read()
    const timer = setInterval(read, MINUTE_MS)
    return () => clearInterval(timer)
  }, [dispatch, getState])
}
