import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { messageOf } from '../../shared/result'
import { useToast } from '../toast/Toasts'

interface OneShotResult {
  ok: boolean
  reason?: string
}

/**
 * The one thing a dialog is there to do: once at a time, done when it succeeds, and the reason in the
 * dialog when it doesn't. A dialog that was closed meanwhile says it as a toast.
 */
export function useOneShot(onDone: () => void, fallbackReason = '') {
  const notify = useToast()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // Not drawn: a second press may come before the next drawing.
  const inFlight = useRef(false)
  const drawn = useRef(false)
  const held = useRef<Element | null>(null)

  useEffect(() => {
    drawn.current = true
    return () => {
      drawn.current = false
    }
  }, [])

  // Controls that turn disabled let go of the focus. After a failure the hands are back on them.
  useLayoutEffect(() => {
    if (busy || !held.current) return
    const focused = document.activeElement
    const lost = !focused || focused.matches('body, [role="dialog"]')
    if (lost && held.current instanceof HTMLElement) held.current.focus()
    held.current = null
  }, [busy])

  const fail = (text: string) => {
    if (!drawn.current) return notify('error', text)
    setBusy(false)
    setError(text)
  }

  return {
    /** Stays true after a success, so that nothing lights up again in a dialog that closes. */
    busy,
    error,
    /** Says why there is nothing to run yet; null once what was said no longer holds. */
    reject: setError,
    run(action: () => Promise<OneShotResult>) {
      if (inFlight.current) return
      inFlight.current = true
      held.current = document.activeElement
      setBusy(true)
      setError(null)
      action().then(
        ({ ok, reason }) => {
          inFlight.current = false
          if (!ok) fail(reason || fallbackReason)
          // Another dialog may stand in the place of a closed one.
          else if (drawn.current) onDone()
        },
        (failure: unknown) => {
          inFlight.current = false
          fail(messageOf(failure))
        },
      )
    },
  }
}
