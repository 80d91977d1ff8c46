import { useState } from 'react'
import { t } from '../../../shared/i18n'
import { messageOf } from '../../../shared/result'
import type { ControlResult } from '../../../shared/session/models'
import type { ParallelWork } from '../../../shared/session/parallel-tasks'
import { Mark } from '../../icons/Mark'
import { elapsedText } from '../../motion/elapsed-text'
import { Beat, EmberDot, Spinner } from '../../motion/marks'
import { useElapsed } from '../../motion/use-elapsed'

interface TaskRowProps {
  task: ParallelWork['running'][number]
  /** Without it nobody could stop anything. */
  onStop?(id: string): Promise<ControlResult>
  look?: 'next'
}

/** Work that runs. What was stopped leaves the list with the next reading. */
export function TaskRow({ task, onStop, look }: TaskRowProps) {
  const texts = t.focus.parallel
  const { id, type, description, startedAt, lastTool } = task
  const [phase, setPhase] = useState<'idle' | 'stopping' | 'stopped'>('idle')
  const [error, setError] = useState<string | null>(null)
  const burns = type === 'local_agent'
  const counts = startedAt !== null && phase !== 'stopped'
  const seconds = useElapsed(counts ? id : null, startedAt)

  const fail = (reason: string) => {
    setPhase('idle')
    setError(reason)
  }
  const stop = () => {
    setPhase('stopping')
    setError(null)
    onStop?.(id).then(
      result => (result.ok ? setPhase('stopped') : fail(result.error || texts.stopFailed)),
      (failure: unknown) => fail(messageOf(failure) || texts.stopFailed),
    )
  }

  return (
    <div className="parallel-row" data-parallel="item">
      <span className="tone-running">
        {look ? <Mark kind="run" still={!burns} /> : burns ? <Beat small /> : <EmberDot />}
      </span>
      <span className="clip" title={description}>
        {description}
      </span>
      {lastTool && (
        <span className="mono caption muted clip" data-parallel="tool">
          {lastTool}
        </span>
      )}
      {counts && <span className="figures muted">{elapsedText(seconds)}</span>}
      {error !== null && (
        <span className="failure clip" role="alert" title={error} data-parallel="error">
          {error}
        </span>
      )}
      {phase === 'stopped' && (
        <span className="muted" data-parallel="stopped">
          {texts.stopped}
        </span>
      )}
      {phase !== 'stopped' && onStop && id !== '' && (
        <button
          type="button"
          className="btn small"
          data-parallel="stop"
          disabled={phase === 'stopping'}
          onClick={stop}
        >
          {phase === 'stopping' && <Spinner />} {texts.stop}
        </button>
      )}
    </div>
  )
}
