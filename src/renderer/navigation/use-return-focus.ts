import { useEffect, useRef } from 'react'
import { isModalOpen } from '../modal/open-dialogs'
import { cardOf } from '../store/shown-card'
import { useDispatch, useGetState, useStore } from '../store/use-store'

/** Back on the list, the hands are on the session they come from, or on the folder that holds it. */
export function useReturnFocus(inFocus: boolean): void {
  const openedId = useStore(state => state.openedId)
  const getState = useGetState()
  // The list can come while this dialog is open, and has the hands after it.
  const picking = useStore(state => state.picking)
  const left = useRef(false)
  useEffect(() => {
    if (inFocus) left.current = true
    if (inFocus || picking || !left.current) return
    left.current = false
    if (!openedId || document.activeElement !== document.body) return
    const groupId = cardOf(getState(), openedId)?.groupId ?? ''
    const row =
      handTo(`[data-session-id="${CSS.escape(openedId)}"]`) ??
      handTo(`[data-folder-key="${CSS.escape(groupId)}"]`)
    // Once it is read it may stand far below. A list that stood at its top goes on showing who asks.
    if (row?.closest('main')?.scrollTop !== 0) row?.scrollIntoView({ block: 'nearest' })
  }, [inFocus, openedId, picking, getState])
}

/**
 * A session that was just started has the hands as soon as it is listed: it may stand below all that
 * call the user, and would seem not to have started.
 */
export function useStartedFocus(): void {
  const id = useStore(state => state.startedId)
  const state = useStore(all => cardOf(all, all.startedId)?.state)
  const picking = useStore(all => all.picking)
  const dispatch = useDispatch()
  const getState = useGetState()
  const given = useRef<string | null>(null)
  useEffect(() => {
    if (!id || !state || picking) return
    // Until it is ready it stands among those that work, and then moves down, with the hands on it.
    if (state !== 'starting') dispatch({ type: 'startedShown' })
    const row = `[data-session-id="${CSS.escape(id)}"]`
    const takes = given.current === id ? row : ':not(input, textarea)'
    given.current = id
    if (getState().focusedId !== null || isModalOpen()) return
    if (document.activeElement?.matches(takes)) handTo(row)?.scrollIntoView({ block: 'nearest' })
  }, [id, state, picking, dispatch, getState])
}

function handTo(selector: string): HTMLElement | null {
  const row = document.querySelector<HTMLElement>(selector)
  row?.focus({ preventScroll: true })
  return row
}
