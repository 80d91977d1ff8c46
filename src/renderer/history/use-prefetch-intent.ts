import { useEffect, useEffectEvent } from 'react'

/** Passing over a row is no interest yet. */
const DWELL_MS = 60

/** Calls `onIntent` with the session that the user is about to open: rested on, or pressed. */
export function usePrefetchIntent(onIntent: (id: string) => void): void {
  const intend = useEffectEvent(onIntent)
  useEffect(() => {
    // The pointer and the keyboard may rest on different rows.
    const pointer = dwell(id => intend(id))
    const focus = dwell(id => intend(id))
    const onOver = (event: Event) => pointer.at(rowOf(event.target))
    const onFocus = (event: Event) => focus.at(rowOf(event.target))
    const onPress = (event: Event) => {
      const id = rowOf(event.target)
      if (id) intend(id)
    }
    window.addEventListener('pointerover', onOver)
    window.addEventListener('focusin', onFocus)
    window.addEventListener('pointerdown', onPress)
    return () => {
      window.removeEventListener('pointerover', onOver)
      window.removeEventListener('focusin', onFocus)
      window.removeEventListener('pointerdown', onPress)
      pointer.stop()
      focus.stop()
    }
  }, [])
}

function rowOf(target: EventTarget | null): string | null {
  if (!(target instanceof Element)) return null
  return target.closest('[data-session-id]')?.getAttribute('data-session-id') ?? null
}

/** Tells once of each row that is rested on. */
function dwell(rested: (id: string) => void) {
  let row: string | null = null
  let timer: number | undefined
  return {
    at(next: string | null) {
      if (next === row) return
      row = next
      clearTimeout(timer)
      if (next) timer = window.setTimeout(() => rested(next), DWELL_MS)
    },
    stop: () => clearTimeout(timer),
  }
}
