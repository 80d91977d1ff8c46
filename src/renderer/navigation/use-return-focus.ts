import { useEffect, useRef } from 'react'
import { useStore } from '../store/use-store'

/** Back on the list, the hands are on the session they come from. */
export function useReturnFocus(inFocus: boolean): void {
  const openedId = useStore(state => state.openedId)
  const was = useRef(inFocus)
  useEffect(() => {
    const left = was.current && !inFocus
    was.current = inFocus
    // A dialog that opened in the same step has taken the focus already.
    if (!left || !openedId || document.activeElement !== document.body) return
    document.querySelector<HTMLElement>(`[data-session-id="${CSS.escape(openedId)}"]`)?.focus()
  }, [inFocus, openedId])
}
