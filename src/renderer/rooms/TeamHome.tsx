import './room.css'
import { t } from '../../shared/i18n'
import { ListGapNote } from '../notices/ListGapNote'
import { SetupNeeds } from '../settings/setup/SetupNeeds'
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
          {some ? (
            <p>{t.nextTeam.pick}</p>
          ) : (
            <SetupNeeds>
              {!gap && <p>{t.nextTeam.empty}</p>}
              <button
                type="button"
                className="btn primary"
                data-team-new=""
                onClick={() => dispatch({ type: 'teaming', open: true })}
              >
                {t.nextTeam.newTeam}
              </button>
            </SetupNeeds>
          )}
        </div>
      )}
    </main>
  )
}
