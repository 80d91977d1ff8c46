import './room.css'
import { t } from '../../shared/i18n'
import { ListGapNote } from '../notices/ListGapNote'
import { hasTeam } from '../store/rooms'
import { useDispatch, useStore } from '../store/use-store'

/** The team room while no session is open. */
export function TeamHome() {
  const loading = useStore(state => state.cards === null)
  const gap = useStore(state => state.listGap)
  const some = useStore(hasTeam)
  const dispatch = useDispatch()
  return (
    <main className="page room">
      <header className="page-head">
        <h1>{t.nextTeam.title}</h1>
      </header>
      <ListGapNote />
      {!loading && (
        <div className="room-word">
          {(some || !gap) && <p>{some ? t.nextTeam.pick : t.nextTeam.empty}</p>}
          {!some && (
            <button
              type="button"
              className="btn primary"
              data-team-new=""
              onClick={() => dispatch({ type: 'teaming', open: true })}
            >
              {t.nextTeam.newTeam}
            </button>
          )}
        </div>
      )}
    </main>
  )
}
