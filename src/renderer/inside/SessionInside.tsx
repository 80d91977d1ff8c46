import './inside.css'
import type { ReactNode } from 'react'
import { FocusPage } from '../focus/FocusPage'

/** An entry that a caller adds to the session's "…" menu. */
export interface MoreEntry {
  label: string
  /** Its lasting handle: `data-group`. */
  group: 'rename' | 'trash'
  onSelect(): void
}

/** What the page of a team adds to that of its sessions. */
export interface SessionInsideProps {
  /** Stands in place of the title. */
  repoHead?: string | null
  /** Nothing lies behind this session. */
  noBack?: boolean
  /** What the session does, in a few words. */
  doing?: string | null
  /** Stands under the heading. */
  band?: ReactNode
  moreActions?: MoreEntry[]
  /** Behind the removal, because they can't be taken back either. */
  more?: MoreEntry[]
}

/** The page of the session on the screen, in the new layout. */
export function SessionInside({ band }: SessionInsideProps) {
  return (
    <div className="page">
      {band}
      <FocusPage />
    </div>
  )
}
