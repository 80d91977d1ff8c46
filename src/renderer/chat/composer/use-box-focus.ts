import { type RefObject, useLayoutEffect, useRef } from 'react'
import { handsFree, letGo } from '../../keys/hands-free'

export interface BoxFocus {
  /** With the caret behind the last character. */
  focus(): void
  /** Puts the hands into the box as soon as nobody asks for them, unless they have found something else. */
  invite(): void
  /**
   * What is typed next goes into the box, but the arrows still walk from session to session, until
   * the user does something in it.
   */
  lend(): void
}

const CARET_KEYS = ['ArrowLeft', 'ArrowRight', 'Home', 'End']

/**
 * A question gets the hands from an empty box. They are back once it is answered, unless they have
 * found something else to do.
 */
export function useBoxFocus(
  field: RefObject<HTMLTextAreaElement | null>,
  asked: boolean,
): BoxFocus {
  const awaitsHands = useRef(false)

  // A new box has its caret before what was written in the last one, and may get the focus by itself.
  useLayoutEffect(() => toEnd(field.current), [field])

  useLayoutEffect(() => {
    const box = field.current
    if (!asked) {
      if (awaitsHands.current && handsFree()) box?.focus()
    } else if (document.activeElement === box) {
      awaitsHands.current = true
      // One that comes in the middle of a sentence has to wait for them.
      if (box?.value === '') letGo()
    } else awaitsHands.current = false
  }, [field, asked])

  const focus = () => {
    field.current?.focus()
    toEnd(field.current)
  }
  return {
    focus,
    invite() {
      if (asked) awaitsHands.current = true
      else if (handsFree()) focus()
    },
    lend() {
      const box = field.current
      if (!box || asked) return
      focus()
      box.dataset.lent = ''
      const taken = new AbortController()
      const take = (event: Event) => {
        if (event instanceof KeyboardEvent && !CARET_KEYS.includes(event.key)) return
        delete box.dataset.lent
        taken.abort()
      }
      const { signal } = taken
      for (const deed of ['keydown', 'input', 'pointerdown', 'blur']) {
        box.addEventListener(deed, take, { signal })
      }
      // Pressed to open the session that the arrows have reached.
      const open = (event: KeyboardEvent) => {
        if (event.key === 'Enter' && !event.metaKey) event.preventDefault()
      }
      box.addEventListener('keydown', open, { signal })
    },
  }
}

function toEnd(box: HTMLTextAreaElement | null): void {
  box?.setSelectionRange(box.value.length, box.value.length)
}
