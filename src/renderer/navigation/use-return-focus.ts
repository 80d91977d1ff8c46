import { useEffect, useRef } from 'react'
import { useStore } from '../store/use-store'

/** Back on the list, the hands are on the session they come from. */
export function useReturnFocus(inFocus: boolean): void {
  const openedId = useStore(state => state.openedId)
  // ⌘N leaves a session for the list and this dialog at once: the list has the hands after it.
  const picking = useStore(state => state.picking)
  const left = useRef(false)
  useEffect(() => {
    if (inFocus) left.current = true
    if (inFocus || picking || !left.current) return
    left.current = false
    if (!openedId || document.activeElement !== document.body) return
    const row = document.querySelector<HTMLElement>(`[data-session-id="${CSS.escape(openedId)}"]`)
    row?.focus({ preventScroll: true })
    row?.scrollIntoView({ block: 'nearest' })
  }, [inFocus, openedId, picking])
}
