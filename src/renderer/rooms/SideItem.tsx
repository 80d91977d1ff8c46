import './side-item.css'
import type { ComponentProps, ReactNode } from 'react'
import type { RowMark } from '../../shared/rooms/session-room'
import { Mark } from '../icons/Mark'

interface SideItemProps extends Omit<ComponentProps<'button'>, 'type'> {
  /** What kind of row it is: "session", "repo", "team" or "member". */
  row: string
  /** The session that it opens. */
  sessionId?: string
  /** Null keeps the mark's place. */
  mark?: RowMark | null
  /** Stands before the label, as wide as a mark with its place. */
  glyph?: ReactNode
  /** A text, or what shows it. */
  label: ReactNode
  /** It is what the screen shows. */
  on?: boolean
  /** Its session is the opened one, and not only looked at in passing. */
  opened?: boolean
  /** Stands behind the label. */
  children?: ReactNode
}

/** One line of the left column, and of a team's members. */
export function SideItem(props: SideItemProps) {
  const { row, sessionId, mark, glyph, label, on, opened, children, ...rest } = props
  return (
    <button
      type="button"
      className="side-item"
      data-row={row}
      data-session-id={sessionId}
      data-opened={opened || undefined}
      aria-current={on || undefined}
      {...rest}
    >
      {mark !== undefined && <span className="mark-place">{mark && <Mark {...mark} />}</span>}
      {glyph}
      {typeof label === 'string' ? (
        <span className="clip" title={label}>
          {label}
        </span>
      ) : (
        label
      )}
      {children}
    </button>
  )
}
