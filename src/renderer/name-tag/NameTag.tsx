import './name-tag.css'
import type { ReactNode } from 'react'

interface NameTagProps {
  /** The button, which says the same to those who can't see it. */
  button: ReactNode
  children: string
  shortcut?: string
  side?: 'above' | 'below' | 'right'
}

/** Names a button that shows only an icon, as long as the pointer or the focus is on it. */
export function NameTag({ button, children, shortcut, side = 'above' }: NameTagProps) {
  return (
    <span className={`named ${side}`}>
      {button}
      <span className="name-tag float" aria-hidden="true">
        {children}
        {shortcut && <span className="mono faint">{shortcut}</span>}
      </span>
    </span>
  )
}
