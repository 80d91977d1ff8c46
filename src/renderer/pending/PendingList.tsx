import './pending-list.css'
import { t } from '../../shared/i18n'
import type { PendingNote } from '../../shared/session/card'
import { Icon } from '../icons/Icon'

interface PendingListProps {
  /** In the order in which they will be sent. */
  notes: PendingNote[]
  onRemove(note: PendingNote): void
}

/** The instructions that are held for a session, until they run or are taken back. */
export function PendingList({ notes, onRemove }: PendingListProps) {
  if (notes.length === 0) return null
  return (
    <section className="pending-list">
      <h2 className="tone-pending">{t.pending.count(notes.length)}</h2>
      <ol data-pending="list">
        {notes.map((note, index) => (
          <li key={note.id} data-pending="item">
            <span className="figures muted">{index + 1}</span>
            <span className="two-lines">{note.text}</span>
            <button
              type="button"
              className="btn quiet icon small"
              data-pending="remove"
              title={t.pending.withdraw}
              aria-label={t.pending.withdraw}
              onClick={() => onRemove(note)}
            >
              <Icon name="close" size={12} />
            </button>
          </li>
        ))}
      </ol>
    </section>
  )
}
