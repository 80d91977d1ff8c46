import { useRef } from 'react'
import { t } from '../../shared/i18n'
import { Modal } from '../modal/Modal'
import { type RemoveKind, removeWords } from './remove-words'
import type { SessionRemove } from './use-session-remove'

/** Drawn while `remove.asking` holds. */
export function RemoveDialog({
  remove,
  kind = 'session',
}: {
  remove: SessionRemove
  kind?: RemoveKind
}) {
  const cancel = useRef<HTMLButtonElement>(null)
  const { title, message, run } = removeWords(kind)
  const { uncommitted } = remove
  return (
    // Enter alone must not remove anything.
    <Modal title={title} name="remove" onClose={remove.cancel} initialFocus={cancel}>
      <p>{message}</p>
      {uncommitted !== null && uncommitted > 0 && (
        <p className="tone-waiting" data-remove="uncommitted">
          {t.pending.remove.uncommitted(uncommitted)}
        </p>
      )}
      <div className="modal-actions">
        <button type="button" className="btn danger" onClick={remove.run}>
          {run}
        </button>
        <button type="button" className="btn" ref={cancel} onClick={remove.cancel}>
          {t.common.cancel}
        </button>
      </div>
    </Modal>
  )
}
