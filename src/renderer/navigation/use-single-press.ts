import { useEffect } from 'react'
import { topPanel } from '../modal/open-dialogs'
import type { Store } from '../store/store'

/**
 * Many people open things with a double click, or hold a key a moment too long. What follows the first
 * press belongs to what that was aimed at, and is dropped once that has given way to something else: it
 * would press whatever is there now, and allow a command, for example, in the session just opened.
 */
export function useSinglePress(store: Store): void {
  useEffect(() => {
    let aimedAt: Element | null = null
    let screen: unknown[] = []
    const onPress = (event: MouseEvent | KeyboardEvent) => {
      const byKey = event instanceof KeyboardEvent
      // They press nothing, and walk from one session to the next.
      if (byKey && event.key.startsWith('Arrow')) return
      if (byKey ? event.repeat : event.detail > 1) {
        // Other keys than Enter press nothing: Tab, held in a field that closes, goes on. Enter also
        // writes lines, into a box that got the focus by the press.
        const stays = byKey
          ? event.key !== 'Enter' || aimedAt?.contains(event.target as Node) !== false
          : aimedAt?.isConnected !== false
        if (stays && isSame(screen, screenOf(store))) return
        event.preventDefault()
        event.stopImmediatePropagation()
      } else if (event.type !== 'click' && event.target instanceof Element) {
        // What it shows may change with the press.
        aimedAt = event.target.closest('button, a, [tabindex]') ?? event.target
        screen = screenOf(store)
      }
    }
    const types = ['mousedown', 'click', 'keydown'] as const
    for (const type of types) window.addEventListener(type, onPress, true)
    return () => {
      for (const type of types) window.removeEventListener(type, onPress, true)
    }
  }, [store])
}

function screenOf({ getState }: Store): unknown[] {
  const { focusedId, openFolder, drawer } = getState()
  return [focusedId, openFolder, drawer, topPanel()]
}

function isSame(a: unknown[], b: unknown[]): boolean {
  return a.every((part, index) => part === b[index])
}
