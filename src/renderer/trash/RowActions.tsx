import { t } from '../../shared/i18n'
import type { TrashWork } from '../../shared/trash'

/** What a row offers; the id is the session's, or the group's. */
export interface RowWork {
  restore(id: string): void
  /** Asks first. */
  purge(id: string): void
}

interface RowActionsProps {
  id: string
  busy: TrashWork | null
  work: RowWork
}

/** Neither looks dangerous: the question comes first. */
export function RowActions({ id, busy, work }: RowActionsProps) {
  const common = {
    type: 'button',
    className: 'btn small',
    disabled: busy !== null,
  } as const
  return (
    <div className="trash-actions">
      <button {...common} data-trash-restore="" onClick={() => work.restore(id)}>
        {t.trash.restore}
      </button>
      <button {...common} data-trash-purge="" onClick={() => work.purge(id)}>
        {t.trash.purge}
      </button>
    </div>
  )
}
