import { useEffect } from 'react'
import { isWriting } from '../keys/is-writing'
import { hasOwnKeys } from '../keys/own-keys'
import { isModalOpen } from '../modal/open-dialogs'

const LINE = 48

/** How far a key scrolls, by the height of the view. */
const STEPS: Record<string, (height: number) => number> = {
  ArrowUp: () => -LINE,
  ArrowDown: () => LINE,
  PageUp: height => -height * 0.9,
  PageDown: height => height * 0.9,
}

/**
 * Whoever has pressed into a conversation reads on in it with the arrows, wherever the caret stands, until
 * they write or press somewhere else.
 */
export function useReadingKeys(): void {
  useEffect(() => {
    let read: Element | null = null
    const follow = ({ target }: Event) => {
      const pressed = target instanceof Element && !hasOwnKeys(target) ? target : null
      read = pressed?.closest('.chat-pane') ?? null
    }
    const onKey = (event: KeyboardEvent) => {
      if (!read?.isConnected || isModalOpen()) return
      const step = STEPS[event.key]
      if (isWriting(event)) read = null
      else if (step && !event.metaKey && !event.ctrlKey && !event.altKey && !event.shiftKey) {
        // Neither the caret nor the list of sessions moves.
        event.preventDefault()
        event.stopPropagation()
        read.scrollBy({ top: step(read.clientHeight), behavior: 'instant' })
      }
    }
    window.addEventListener('pointerdown', follow, true)
    window.addEventListener('keydown', onKey, true)
    return () => {
      window.removeEventListener('pointerdown', follow, true)
      window.removeEventListener('keydown', onKey, true)
    }
  }, [])
}
