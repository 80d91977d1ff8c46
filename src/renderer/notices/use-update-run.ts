import { useLayoutEffect, useRef, useState } from 'react'
import { t } from '../../shared/i18n'
import type { ActionResult } from '../../shared/result'

type UpdatePhase = 'idle' | 'confirming' | 'starting' | 'failed'

/** The way to a restart into a new version. `running`: sessions that it would interrupt. */
export function useUpdateRun(running: number) {
  const [phase, setPhase] = useState<UpdatePhase>('idle')
  const [failure, setFailure] = useState('')
  const hands = useRef<HTMLButtonElement>(null)
  const before = useRef(phase)
  const texts = t.overview.update

  // The pressed button has gone: the one in its place gets the focus, and never the one that interrupts.
  useLayoutEffect(() => {
    if (phase !== before.current && document.activeElement === document.body) hands.current?.focus()
    before.current = phase
  }, [phase])

  const start = async () => {
    setPhase('starting')
    const result = await window.quorl
      .runUpdate()
      .catch((): ActionResult => ({ ok: false, reason: '' }))
    // The application quits now, and installs.
    if (result.ok) return
    setFailure(result.reason || texts.startFailed)
    setPhase('failed')
  }

  return {
    phase,
    /** How it stands. */
    text: phase === 'starting' ? texts.restarting : phase === 'failed' ? failure : texts.available,
    start,
    /** Asks first when something would be interrupted. */
    restart: () => (running > 0 ? setPhase('confirming') : start()),
    cancel: () => setPhase('idle'),
    /** Of the button that may get the focus. */
    hands,
  }
}
