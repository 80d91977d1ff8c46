import { DangerModal } from '../modal/DangerModal'
import { type RemoveKind, removeWords } from './remove-words'
import { UnkeptFiles } from './UnkeptFiles'
import type { SessionRemove } from './use-session-remove'

/** Drawn while `remove.asking` holds. */
export function RemoveDialog({
  sessionId,
  remove,
  kind = 'session',
}: {
  sessionId: string
  remove: SessionRemove
  kind?: RemoveKind
}) {
  const { title, message, run } = removeWords(kind)
  return (
    <DangerModal name="remove" title={title} run={run} onRun={remove.run} onClose={remove.cancel}>
      <p>{message}</p>
      <UnkeptFiles sessionIds={[sessionId]} />
    </DangerModal>
  )
}
