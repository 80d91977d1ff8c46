import './pending-list.css'
import { t } from '../../shared/i18n'
import type { PendingNote } from '../../shared/session/card'
import { Icon } from '../icons/Icon'

interface PendingListProps {
  /** In the order in which they will be sent. */
  notes: PendingNote[]
  onRemove(note: PendingNote): void
}

/** The instructions that wait for a session, until they go, are run or are taken back. */
export function PendingList({ notes, onRemove }: PendingListProps) {
  const held = notes.filter(note => !note.goes)
  const going = notes.filter(note => note.goes)
  return (
    <>
      {held.length > 0 && (
        <Notes kind="held" title={t.pending.count(held.length)} {...{ notes: held, onRemove }} />
      )}
      {going.length > 0 && (
        <Notes kind="going" title={t.pending.going} {...{ notes: going, onRemove }} />
      )}
    </>
  )
}

function Notes({
  kind,
  title,
  notes,
  onRemove,
}: PendingListProps & { kind: 'held' | 'going'; title: string }) {
  return (
    <section className="pending-list">
      <h2 className={kind === 'held' ? 'tone-pending' : undefined}>{title}</h2>
      <ol data-pending={kind === 'held' ? 'list' : 'going'}>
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
