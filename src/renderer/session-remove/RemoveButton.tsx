import { type Ref, useImperativeHandle } from 'react'
import { t } from '../../shared/i18n'
import type { DisposeResult } from '../../shared/session/launch'
import { Icon } from '../icons/Icon'
import { RemoveDialog } from './RemoveDialog'
import type { RemoveKind } from './remove-words'
import { useSessionRemove } from './use-session-remove'

interface RemoveButtonProps {
  sessionId: string
  kind?: RemoveKind
  onRemove(): Promise<DisposeResult>
  /** For a key that asks the same question. */
  ref?: Ref<{ ask(): void }>
}

/** Removes the session that is open. */
export function RemoveButton({ sessionId, kind, onRemove, ref }: RemoveButtonProps) {
  const remove = useSessionRemove(onRemove)
  useImperativeHandle(ref, () => ({ ask: remove.ask }))
  return (
    <>
      <button
        type="button"
        className="btn quiet icon remove-button"
        data-remove="open"
        title={t.overview.removeSession}
        aria-label={t.overview.removeSession}
        onClick={remove.ask}
      >
        <Icon name="trash" />
      </button>
      {remove.asking && <RemoveDialog sessionId={sessionId} remove={remove} kind={kind} />}
    </>
  )
}
