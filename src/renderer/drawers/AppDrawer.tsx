import './app-drawer.css'
import { type ReactNode, type RefObject, useEffect, useRef } from 'react'
import { Icon } from '../icons/Icon'
import { handsFree } from '../keys/hands-free'
import { useEscape } from '../modal/use-escape'
import type { Drawer } from '../store/drawers'
import { useDispatch } from '../store/use-store'
import { hasUnsaved } from './unsaved'

interface AppDrawerProps {
  /** The drawer's lasting handle: `data-trash="drawer"`, and the same for its close button. */
  name: Drawer['name']
  title: string
  closeLabel: string
  className?: string
  /** Stands in the place of the title. */
  heading?: ReactNode
  /** Takes the focus in place of the close button. */
  initialFocus?: RefObject<HTMLElement | null>
  /** A press beside it closes it, and does nothing else. */
  alone?: boolean
  /** The user goes on working beside it, so an Escape in a field out there isn't its own. */
  beside?: boolean
  /** Escape closes too, unless there is something to leave first. */
  onEscape?(): void
  /** What stands under the head, the scrolling part included. */
  children?: ReactNode
}

/** The frame of a drawer that lies over any screen and belongs to no session. */
export function AppDrawer(props: AppDrawerProps) {
  const { name, title, closeLabel, className, heading, initialFocus, children } = props
  const dispatch = useDispatch()
  const close = () => dispatch({ type: 'drawer', drawer: null })
  const closeButton = useRef<HTMLButtonElement>(null)
  const own = useRef<HTMLElement>(null)
  useEscape(props.onEscape ?? close, props.beside ? own : undefined)

  // It stands behind everything else on the page: by Tab nobody would get there.
  useEffect(() => {
    const opener = document.activeElement
    const first = initialFocus ?? closeButton
    first.current?.focus()
    return () => {
      if (handsFree() && opener instanceof HTMLElement && opener.isConnected) {
        // In a conversation the user may have read on since, and would lose the place.
        opener.focus({ preventScroll: true })
      }
    }
  }, [initialFocus])

  const handle = `data-${name.replace(/[A-Z]/g, letter => `-${letter.toLowerCase()}`)}`
  return (
    <>
      {props.alone && (
        // biome-ignore lint/a11y: Escape does the same by keyboard
        <div className="drawer-behind" onClick={() => !hasUnsaved() && close()} />
      )}
      <aside
        ref={own}
        className={className ? `drawer over ${className}` : 'drawer over'}
        aria-label={title}
        {...{ [handle]: 'drawer' }}
      >
        <header className="drawer-head">
          {heading ?? <h2>{title}</h2>}
          <button
            type="button"
            className="btn quiet icon"
            aria-label={closeLabel}
            ref={closeButton}
            onClick={close}
            {...{ [handle]: 'close' }}
          >
            <Icon name="close" />
          </button>
        </header>
        {children}
      </aside>
    </>
  )
}
