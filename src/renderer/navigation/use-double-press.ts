import { useEffect } from 'react'
import { topPanel } from '../modal/open-dialogs'
import type { Store } from '../store/store'

/**
 * Many people open things with a double click. Its second press belongs to what the first was aimed at,
 * and is dropped once that has given way to something else: it would press whatever lies there now, and
 * allow a command, for example, in the session that the first press has opened.
 */
export function useDoublePress(store: Store): void {
  useEffect(() => {
    let aimedAt: Element | null = null
    let screen: unknown[] = []
    const onPress = (event: MouseEvent) => {
      if (event.detail > 1) {
        if (aimedAt?.isConnected !== false && isSame(screen, screenOf(store))) return
        event.preventDefault()
        event.stopImmediatePropagation()
      } else if (event.type === 'mousedown' && event.target instanceof Element) {
        // What it shows may change with the press.
        aimedAt = event.target.closest('button, a, [tabindex]') ?? event.target
        screen = screenOf(store)
      }
    }
    window.addEventListener('mousedown', onPress, true)
    window.addEventListener('click', onPress, true)
    return () => {
      window.removeEventListener('mousedown', onPress, true)
      window.removeEventListener('click', onPress, true)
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
