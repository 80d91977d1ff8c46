import { t } from '../../shared/i18n'
import { sessionHeading } from '../../shared/session/heading'
import { useNavigation } from '../navigation/use-navigation'
import { useDispatch, useStore } from '../store/use-store'
import { useVisibleList } from './use-visible-list'

/** The list of sessions. */
export function OverviewPage() {
  const { rows } = useVisibleList()
  const loading = useStore(state => state.cards === null)
  const { open } = useNavigation()
  const dispatch = useDispatch()
  if (loading) return <p className="empty">{t.overview.loading}</p>
  if (rows.length === 0) return <p className="empty">{t.overview.empty}</p>
  return (
    <ul>
      {rows.map(row =>
        row.kind === 'card' ? (
          <li key={row.card.sessionId}>
            <button
              type="button"
              className="btn"
              data-session-id={row.card.sessionId}
              onClick={() => open(row.card.sessionId)}
            >
              {sessionHeading(row.card.title, row.card.firstRequest) || row.card.repo}
            </button>
          </li>
        ) : (
          <li key={row.folder.key}>
            <button
              type="button"
              className="btn"
              onClick={() => dispatch({ type: 'openFolder', key: row.folder.key })}
            >
              {row.folder.name}
            </button>
          </li>
        ),
      )}
    </ul>
  )
}
