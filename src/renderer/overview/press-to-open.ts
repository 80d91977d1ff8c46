import type { KeyboardEvent, MouseEvent } from 'react'
import { matchBinding } from '../../shared/keymap'
import { isComposing } from '../keys/is-composing'

/** For a card that opens as a whole, and yet has buttons of its own. */
export function pressToOpen(open: () => void) {
  return {
    tabIndex: 0,
    onClick({ target }: MouseEvent) {
      if (target instanceof Element && target.closest('button')) return
      open()
    },
    onKeyDown(event: KeyboardEvent) {
      if (event.target !== event.currentTarget || isComposing(event.nativeEvent)) return
      if (matchBinding(event, 'overview')?.command !== 'openCursor') return
      event.preventDefault()
      open()
    },
  }
}
