import { useEffect, useRef } from 'react'
import { cardOf } from '../store/shown-card'
import { useGetState, useStore } from '../store/use-store'

/** Back on the list, the hands are on the session they come from, or on the folder that holds it. */
export function useReturnFocus(inFocus: boolean): void {
  const openedId = useStore(state => state.openedId)
  const getState = useGetState()
  // ⌘N leaves a session for the list and this dialog at once: the list has the hands after it.
  const picking = useStore(state => state.picking)
  const left = useRef(false)
  useEffect(() => {
    if (inFocus) left.current = true
    if (inFocus || picking || !left.current) return
    left.current = false
    if (!openedId || document.activeElement !== document.body) return
    const groupId = cardOf(getState(), openedId)?.groupId ?? ''
    const row =
      document.querySelector<HTMLElement>(`[data-session-id="${CSS.escape(openedId)}"]`) ??
      document.querySelector<HTMLElement>(`[data-folder-key="${CSS.escape(groupId)}"]`)
    row?.focus({ preventScroll: true })
    row?.scrollIntoView({ block: 'nearest' })
  }, [inFocus, openedId, picking, getState])
}
