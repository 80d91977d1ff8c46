import { useLayoutEffect, useRef } from 'react'
import { t } from '../../shared/i18n'
import type { DisposeResult } from '../../shared/session/launch'
import { Icon } from '../icons/Icon'
import { RemoveDialog } from '../session-remove/RemoveDialog'
import type { RemoveKind } from '../session-remove/remove-words'
import { useSessionRemove } from '../session-remove/use-session-remove'

interface CardRemoveButtonProps {
  sessionId: string
  kind: RemoveKind
  onRemove(): Promise<DisposeResult>
  disabled?: boolean
}

export function CardRemoveButton(props: CardRemoveButtonProps) {
  const { sessionId, kind, onRemove, disabled = false } = props
  const remove = useSessionRemove(onRemove)
  const button = useRef<HTMLButtonElement>(null)

  // A button that turns disabled lets go of the focus, and the arrow keys would start from the top.
  useLayoutEffect(() => {
    if (!disabled || document.activeElement !== button.current) return
    button.current?.closest<HTMLElement>('[data-session-id]')?.focus()
  }, [disabled])

  return (
    <>
      <button
        ref={button}
        type="button"
        className="card-remove"
        title={t.overview.removeSession}
        aria-label={t.overview.removeSession}
        disabled={disabled}
        draggable={false}
        onClick={remove.ask}
      >
        <Icon name="close" size={12} />
      </button>
      {remove.asking && <RemoveDialog sessionId={sessionId} remove={remove} kind={kind} />}
    </>
  )
}
