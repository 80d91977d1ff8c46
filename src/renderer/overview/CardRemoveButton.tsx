import { useLayoutEffect, useRef } from 'react'
import { t } from '../../shared/i18n'
import { Icon } from '../icons/Icon'
import { RemoveDialog } from '../session-remove/RemoveDialog'
import type { RemoveKind } from '../session-remove/remove-words'
import { useSessionRemove } from '../session-remove/use-session-remove'

interface CardRemoveButtonProps {
  kind: RemoveKind
  onRemove(): Promise<unknown>
  countUncommitted?(): Promise<number | null>
  disabled?: boolean
}

export function CardRemoveButton(props: CardRemoveButtonProps) {
  const { kind, onRemove, countUncommitted, disabled = false } = props
  const remove = useSessionRemove(onRemove, countUncommitted)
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
      {remove.asking && <RemoveDialog remove={remove} kind={kind} />}
    </>
  )
}
