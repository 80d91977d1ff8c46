import './session-drawer.css'
import { type ReactNode, useRef } from 'react'
import { t } from '../../shared/i18n'
import { Boundary } from '../boundary/Boundary'
import { Icon } from '../icons/Icon'
import { useEscape } from '../modal/use-escape'

interface SessionDrawerProps {
  /** The drawer's lasting handle: `data-sub="drawer"`, and the same for its close button. */
  name: 'sub' | 'brief'
  title: string
  closeLabel: string
  onClose(): void
  /** Escape closes too, unless there is something to leave first. */
  onEscape?(): void
  /** Covers the page under its head, and not only half of it. */
  wide?: boolean
  /** Stands in the head, before the close button. */
  head?: ReactNode
  children?: ReactNode
}

/**
 * What stands at the right of a session and belongs to it. The page makes room: the session goes on,
 * and the user with it.
 */
export function SessionDrawer(props: SessionDrawerProps) {
  const { name, title, closeLabel, onClose, onEscape = onClose, wide = false } = props
  const own = useRef<HTMLElement>(null)
  useEscape(onEscape, own)
  const handle = `data-${name}`
  return (
    <aside
      ref={own}
      className={wide ? 'drawer beside wide' : 'drawer beside'}
      aria-label={title}
      {...{ [handle]: 'drawer' }}
    >
      <header className="drawer-head">
        <h2>{title}</h2>
        {props.head}
        <button
          type="button"
          className="btn quiet icon"
          aria-label={closeLabel}
          onClick={onClose}
          {...{ [handle]: 'close' }}
        >
          <Icon name="close" />
        </button>
      </header>
      {props.children}
    </aside>
  )
}

/** Keeps a drawer that can't be drawn from taking the session off the screen. It can still be closed. */
export function DrawerBoundary({
  of,
  children,
  ...frame
}: Omit<SessionDrawerProps, 'head' | 'wide'> & { of: unknown }) {
  return (
    <Boundary
      of={of}
      instead={reason => (
        <SessionDrawer {...frame}>
          <p className="drawer-body empty">{t.session.logUnreadable(reason)}</p>
        </SessionDrawer>
      )}
    >
      {children}
    </Boundary>
  )
}
