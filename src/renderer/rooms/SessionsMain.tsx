import './room.css'
import { useMemo, useRef } from 'react'
import { t } from '../../shared/i18n'
import { BINDINGS } from '../../shared/keymap'
import { toRoomSections } from '../../shared/rooms/session-room'
import { useAges } from '../bridge/use-ages'
import { useNavigation } from '../navigation/use-navigation'
import { useDispatch, useStore } from '../store/use-store'
import { SessionRow } from './SessionRow'
import { useRoomRepos } from './SessionsSide'
import { useRowKeys } from './use-row-keys'

const NEW_SESSION_HINT = BINDINGS.find(({ command }) => command === 'newSession')?.hint ?? ''

/** The list of the sessions room: what needs the user, what works, and the others. */
export function SessionsMain() {
  const cards = useStore(state => state.cards)
  const { filter } = useRoomRepos()
  const { open } = useNavigation()
  const list = useRef<HTMLElement>(null)
  const sections = useMemo(() => toRoomSections(cards ?? [], filter), [cards, filter])
  useAges()
  const [picked, setPicked] = useRowKeys({
    list,
    selector: '[data-row="session"]',
    layer: 'rooms',
    onOpen: open,
  })
  const empty = cards !== null && sections.length === 0
  return (
    <main className="page room" ref={list}>
      <header className="page-head">
        <h1>{t.nextSessions.title}</h1>
        {filter !== null && (
          <span className="clip muted" data-sessions-filtered="">
            {filter}
          </span>
        )}
        {!empty && <NewSession />}
      </header>
      {empty ? (
        <div className="room-word" data-sessions-empty="">
          <p>{t.nextSessions.empty}</p>
          <NewSession />
        </div>
      ) : (
        <div className="room-list">
          {/* One flat list: a row that changes its section keeps its focus and its dialog. */}
          {sections.flatMap(({ section, rows }) => [
            <h2 key={section} data-section={section}>
              {t.nextSessions.sections[section]}
            </h2>,
            ...rows.map(({ card }) => (
              <SessionRow
                key={card.sessionId}
                card={card}
                showRepo={filter === null}
                on={card.sessionId === picked}
                onFocus={setPicked}
              />
            )),
          ])}
        </div>
      )}
    </main>
  )
}

function NewSession() {
  const dispatch = useDispatch()
  return (
    <button
      type="button"
      className="btn primary room-new"
      onClick={() => dispatch({ type: 'picking', open: true })}
    >
      {t.nextSessions.newSession} <kbd>{NEW_SESSION_HINT}</kbd>
    </button>
  )
}
