import { useLayoutEffect, useRef, useState } from 'react'
import { t } from '../../shared/i18n'
import type { ActionResult } from '../../shared/result'

type UpdatePhase = 'idle' | 'confirming' | 'starting' | 'failed'

export interface UpdateNoticeProps {
  /** The version that waits to be installed. */
  ready: string | null
  /** Sessions that the restart would interrupt. */
  running: number
}

export function UpdateNotice({ ready, running }: UpdateNoticeProps) {
  const [phase, setPhase] = useState<UpdatePhase>('idle')
  const [failure, setFailure] = useState('')
  const hands = useRef<HTMLButtonElement>(null)
  const before = useRef(phase)

  // The pressed button has gone: the one in its place gets the focus, and never the one that interrupts.
  useLayoutEffect(() => {
    if (phase !== before.current && document.activeElement === document.body) hands.current?.focus()
    before.current = phase
  }, [phase])

  if (!ready) return null
  const texts = t.overview.update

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

  const text =
    phase === 'starting' ? texts.restarting : phase === 'failed' ? failure : texts.available
  return (
    <>
      <span
        className={phase === 'failed' ? 'tone-error clip' : 'muted clip'}
        title={text}
        data-update=""
      >
        {text}
      </span>
      {phase === 'confirming' && (
        <>
          <span className="tone-waiting" data-update-question="">
            {texts.confirm(running)}
          </span>
          <button type="button" className="btn small danger" onClick={start}>
            {texts.run}
          </button>
          <button ref={hands} type="button" className="btn small" onClick={() => setPhase('idle')}>
            {texts.cancel}
          </button>
        </>
      )}
      {(phase === 'idle' || phase === 'failed') && (
        <button
          ref={hands}
          type="button"
          className="btn small"
          onClick={() => (running > 0 ? setPhase('confirming') : start())}
        >
          {texts.restart}
        </button>
      )}
    </>
  )
}
