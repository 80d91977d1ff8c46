import { useEffect, useEffectEvent } from 'react'
import { isComposing } from '../keys/is-composing'
import { escapeClaimed, isModalOpen } from './open-dialogs'

/**
 * Escape for what lies over the page without blocking it, such as a drawer. Dialogs and whatever
 * claims the key for itself come first.
 */
export function useEscape(onEscape: () => void): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
    if (isModalOpen() || escapeClaimed()) return
    event.preventDefault()
    onEscape()
  })
  useEffect(() => {
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [])
}
