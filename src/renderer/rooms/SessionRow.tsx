import './session-row.css'
import { memo } from 'react'
import { elapsedSince } from '../../shared/elapsed-since'
import { t } from '../../shared/i18n'
import { placeOf, rowLine, rowTitle } from '../../shared/rooms/session-room'
import type { CardData } from '../../shared/session/card'
import { Icon } from '../icons/Icon'
import { Mark } from '../icons/Mark'
import { useNavigation } from '../navigation/use-navigation'
import { RepoName } from '../repo-name/RepoName'
import { RemoveDialog } from '../session-remove/RemoveDialog'
import { removeKindOf } from '../session-remove/remove-words'
import { useSessionRemove } from '../session-remove/use-session-remove'

interface SessionRowProps {
  card: CardData
  showRepo: boolean
  on: boolean
  /** The focus has come into the row. */
  onFocus(id: string): void
}

/** One session in the room's list. Its height never changes, whatever its texts are. */
export const SessionRow = memo(function SessionRow(props: SessionRowProps) {
  const { card, showRepo, on, onFocus } = props
  const { sessionId: id } = card
  const { open } = useNavigation()
  const { section, mark } = placeOf(card)
  const remove = useSessionRemove(() => window.quorl.remove(id))
  return (
    <div className={`session-row ${section}`}>
      <button
        type="button"
        className="session-open"
        data-row="session"
        data-session-id={id}
        aria-current={on || undefined}
        onFocus={() => onFocus(id)}
        onClick={() => open(id)}
      >
        <Mark {...mark} />
        <b className="clip" title={rowTitle(card)}>
          {rowTitle(card)}
        </b>
        {showRepo && <RepoName repo={card.repo} className="row-repo" />}
        <span className="row-time">{rowTime(card.elapsedMin, section === 'running')}</span>
        <span className="row-line clip" title={rowLine(card)}>
          {rowLine(card)}
        </span>
      </button>
      {!card.removing && (
        <button
          type="button"
          className="row-remove"
          data-row-remove=""
          aria-label={t.nextSessions.remove}
          title={t.nextSessions.remove}
          onFocus={() => onFocus(id)}
          onClick={remove.ask}
        >
          <Icon name="close" size={14} />
        </button>
      )}
      {remove.asking && (
        <RemoveDialog sessionId={id} remove={remove} kind={removeKindOf(card.state)} />
      )}
    </div>
  )
})

/** How long a session has been at it, or how long ago it moved: the two never look alike. */
function rowTime(elapsedMin: number, running: boolean): string {
  const elapsed = elapsedSince(elapsedMin)
  if (running) return elapsed
  return elapsedMin < 1 ? t.nextSessions.justNow : t.nextSessions.ago(elapsed)
}
