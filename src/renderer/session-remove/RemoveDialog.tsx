import { t } from '../../shared/i18n'
import { DangerModal } from '../modal/DangerModal'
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
  const { title, message, run } = removeWords(kind)
  const { uncommitted } = remove
  return (
    <DangerModal name="remove" title={title} run={run} onRun={remove.run} onClose={remove.cancel}>
      <p>{message}</p>
      {uncommitted !== null && uncommitted > 0 && (
        <p className="tone-waiting" data-remove="uncommitted">
          {t.pending.remove.uncommitted(uncommitted)}
        </p>
      )}
    </DangerModal>
  )
}
