import { type ReactNode, useEffect, useRef, useState } from 'react'
import { t } from '../../shared/i18n'
import { Spinner } from '../motion/marks'
import { Modal } from './Modal'

/** What takes longer to find out holds up nobody. */
const PATIENCE_MS = 3000

interface DangerModalProps {
  name: string
  title: string
  /** The button that does it. */
  run: string
  /** False while it is found out what would go: the button waits for that, though not for long. */
  known?: boolean
  onRun(): void
  onClose(): void
  children: ReactNode
}

/** Asks before something is taken away. Neither Enter nor ⌘⏎ alone may do it: Cancel has the focus. */
export function DangerModal(props: DangerModalProps) {
  const { name, title, run, known = true, onRun, onClose, children } = props
  const cancel = useRef<HTMLButtonElement>(null)
  const late = useLate()
  const waits = !known && !late
  return (
    <Modal title={title} name={name} onClose={onClose} initialFocus={cancel}>
      {children}
      <div className="modal-actions">
        <button
          type="button"
          className="btn danger"
          // Not disabled: the keyboard may have reached it by then, and would be led past it.
          aria-disabled={waits || undefined}
          {...{ [`data-${name}`]: 'run' }}
          onClick={waits ? undefined : onRun}
        >
          {run}
        </button>
        <button type="button" className="btn" ref={cancel} onClick={onClose}>
          {t.common.cancel}
        </button>
      </div>
      {waits && (
        <p className="modal-wait muted" role="status">
          <Spinner /> {t.common.checking}
        </p>
      )}
    </Modal>
  )
}

function useLate(): boolean {
  const [late, setLate] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), PATIENCE_MS)
    return () => clearTimeout(timer)
  }, [])
  return late
}
