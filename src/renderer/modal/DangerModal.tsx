import { type ReactNode, useRef } from 'react'
import { t } from '../../shared/i18n'
import { Modal } from './Modal'

interface DangerModalProps {
  name: string
  title: string
  /** The button that does it. */
  run: string
  onRun(): void
  onClose(): void
  children: ReactNode
}

/** Asks before something is taken away. Neither Enter nor ⌘⏎ alone may do it: Cancel has the focus. */
export function DangerModal({ name, title, run, onRun, onClose, children }: DangerModalProps) {
  const cancel = useRef<HTMLButtonElement>(null)
  return (
    <Modal title={title} name={name} onClose={onClose} initialFocus={cancel}>
      {children}
      <div className="modal-actions">
        <button
          type="button"
          className="btn danger"
          {...{ [`data-${name}`]: 'run' }}
          onClick={onRun}
        >
          {run}
        </button>
        <button type="button" className="btn" ref={cancel} onClick={onClose}>
          {t.common.cancel}
        </button>
      </div>
    </Modal>
  )
}
