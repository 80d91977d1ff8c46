import type { ReactNode } from 'react'
import { elapsedText } from '../../motion/elapsed-text'
import { Beat } from '../../motion/marks'
import { useElapsed } from '../../motion/use-elapsed'

interface FoldHeadProps {
  open: boolean
  onToggle(): void
  /** Stands at the right. */
  end?: ReactNode
  children: ReactNode
}

/** The one line of a row that opens on a press. */
export function FoldHead({ open, onToggle, end, children }: FoldHeadProps) {
  return (
    <button type="button" className="fold-head" aria-expanded={open} onClick={onToggle}>
      <span className="fold-sign" aria-hidden="true" data-find-skip="">
        {open ? '▾' : '▸'}
      </span>
      <span className="clip">{children}</span>
      {end && (
        <span className="fold-end" data-find-skip="">
          {end}
        </span>
      )}
    </button>
  )
}

/** How a call ended, or for how long this row has seen it run. */
export function Outcome({ done, isError }: { done: boolean; isError: boolean }) {
  if (!done) return <Running />
  return isError ? <span className="tone-error">⚠</span> : <span className="tone-running">✓</span>
}

function Running() {
  const seconds = useElapsed('')
  return (
    <>
      <span className="figures">{elapsedText(seconds)}</span>
      <Beat small />
    </>
  )
}
