import type { ReactNode } from 'react'
import { Icon } from '../../icons/Icon'
import { Spinner } from '../../motion/marks'

interface NoteProps {
  /** There is nothing, it isn't read yet, or it can't be shown and this is why. */
  kind: 'empty' | 'loading' | 'notice'
  /** The handle of a note that other code looks for by another name. */
  name?: string
  children: ReactNode
}

/** One line in place of a list. What is missing for another reason looks different. */
export function Note({ kind, name = kind, children }: NoteProps) {
  return (
    <p className={`changes-note ${kind}`} data-diff={name}>
      {kind === 'loading' && <Spinner />}
      {kind === 'notice' && <Icon name="info" size={14} />}
      <span>{children}</span>
    </p>
  )
}

/** What could not be read. It never looks like an empty answer. */
export function ErrorLine({ name, children }: { name?: string; children: ReactNode }) {
  return (
    <p className="changes-note failure" data-diff={name}>
      <Icon name="alert" size={14} />
      <span>{children}</span>
    </p>
  )
}
