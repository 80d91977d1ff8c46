import { type ReactNode, useContext } from 'react'
import { Icon } from '../../icons/Icon'
import { elapsedText } from '../../motion/elapsed-text'
import { Beat } from '../../motion/marks'
import { useElapsed } from '../../motion/use-elapsed'
import { RowServices } from '../row-services'

interface FoldHeadProps {
  open: boolean
  onToggle(): void
  /** Stands at the right. */
  end?: ReactNode
  /** Marks a line of the application's own words, which isn't searched. */
  handle?: { [name: `data-${string}`]: string }
  children: ReactNode
}

/** The one line of a row that opens on a press. */
export function FoldHead({ open, onToggle, end, handle, children }: FoldHeadProps) {
  return (
    <button
      type="button"
      className="fold-head"
      aria-expanded={open}
      onClick={onToggle}
      {...(handle && { 'data-find-skip': '', ...handle })}
    >
      <span className="fold-sign" aria-hidden="true" data-find-skip="">
        <FoldSign open={open} />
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

export function FoldSign({ open }: { open: boolean }) {
  const { look } = useContext(RowServices)
  if (look) return <Icon name={open ? 'down' : 'right'} size={12} />
  return open ? '▾' : '▸'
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
