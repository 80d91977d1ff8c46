import './pending-list.css'
import { t } from '../../shared/i18n'
import type { PendingNote } from '../../shared/session/card'
import { commandOf } from '../../shared/session/slash-commands'
import { Icon } from '../icons/Icon'

interface PendingListProps {
  /** In the order in which they will be sent. */
  notes: PendingNote[]
  onRemove(note: PendingNote): void
}

/** The instructions that wait for a session, until they go, are run or are taken back. */
export function PendingList({ notes, onRemove }: PendingListProps) {
  const held = notes.filter(note => !note.sent)
  const unsent = notes.filter(note => note.sent && !note.goes)
  const going = notes.filter(note => note.goes)
  const commands = unsent.filter(({ text }) => commandOf(text, []) !== null)
  const words = unsent.filter(note => !commands.includes(note))
  return (
    <>
      <Notes kind="held" title={t.pending.count(held.length)} notes={held} onRemove={onRemove} />
      <Notes kind="unsent" title={t.pending.unsent} notes={words} onRemove={onRemove} />
      <Notes kind="unsent" title={t.pending.notRun} notes={commands} onRemove={onRemove} />
      <Notes kind="going" title={t.pending.going} notes={going} onRemove={onRemove} />
    </>
  )
}

interface NotesProps extends PendingListProps {
  kind: 'held' | 'unsent' | 'going'
  title: string
}

function Notes({ kind, title, notes, onRemove }: NotesProps) {
  if (notes.length === 0) return null
  return (
    <section className="pending-list">
      <h2 className={kind === 'held' ? 'tone-pending' : undefined}>{title}</h2>
      <ol data-pending={kind}>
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
