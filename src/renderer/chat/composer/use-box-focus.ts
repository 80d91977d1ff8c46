import { type RefObject, useLayoutEffect, useRef } from 'react'
import { handsFree, letGo } from '../../keys/hands-free'

export interface BoxFocus {
  /** With the caret behind the last character. */
  focus(): void
  /** Puts the hands into the box as soon as it is open, unless they have found something else. */
  invite(): void
}

/**
 * A box that closes lets go of the hands. They are back when it opens, unless they have found
 * something else to do.
 */
export function useBoxFocus(
  field: RefObject<HTMLTextAreaElement | null>,
  closed: boolean,
): BoxFocus {
  const awaitsHands = useRef(false)

  // A new box has its caret before what was written in the last one, and may get the focus by itself.
  useLayoutEffect(() => toEnd(field.current), [field])

  useLayoutEffect(() => {
    const box = field.current
    if (!closed) {
      if (awaitsHands.current && handsFree()) box?.focus()
    } else if (document.activeElement === box) {
      awaitsHands.current = true
      // Only a question that comes in the middle of a sentence has to wait for them.
      if (box?.disabled || box?.value === '') letGo()
    } else awaitsHands.current = false
  }, [field, closed])

  const focus = () => {
    field.current?.focus()
    toEnd(field.current)
  }
  return {
    focus,
    invite() {
      if (closed) awaitsHands.current = true
      else if (handsFree()) focus()
    },
  }
}

function toEnd(box: HTMLTextAreaElement | null): void {
  box?.setSelectionRange(box.value.length, box.value.length)
}
