import './room.css'
import { useMemo, useRef } from 'react'
import { t } from '../../shared/i18n'
import { BINDINGS } from '../../shared/keymap'
import { isSection, type RoomSection, toRoomSections } from '../../shared/rooms/session-room'
import type { CardData } from '../../shared/session/card'
import { useAges } from '../bridge/use-ages'
import { useNavigation } from '../navigation/use-navigation'
import { ListGapNote } from '../notices/ListGapNote'
import { SetupNeeds } from '../settings/setup/SetupNeeds'
import { inHeldOrder } from '../store/held-order'
import { useHeldOrder } from '../store/use-held-order'
import { useDispatch, useStore } from '../store/use-store'
import { SessionRow } from './SessionRow'
import { useRoomRepos } from './SessionsSide'
import { useRowKeys } from './use-row-keys'

const NEW_SESSION_HINT = BINDINGS.find(({ command }) => command === 'newSession')?.hint ?? ''

/** The list of the sessions room: what needs the user, what works, and the others. */
export function SessionsMain() {
  const cards = useStore(state => state.cards)
  const gap = useStore(state => state.listGap)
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
          <span className="clip muted" title={filter} data-sessions-filtered="">
            {filter}
          </span>
        )}
        {!empty && <NewSession />}
      </header>
      <ListGapNote />
      {empty ? (
        <div className="room-word" data-sessions-empty="">
          <SetupNeeds>
            {!gap && <p>{t.nextSessions.empty}</p>}
            <NewSession />
          </SetupNeeds>
        </div>
      ) : (
        <RoomList
          sections={sections}
          showRepo={filter === null}
          picked={picked}
          onFocus={setPicked}
        />
      )}
    </main>
  )
}

interface RoomListProps {
  sections: RoomSection[]
  showRepo: boolean
  picked: string | null
  onFocus(id: string): void
}

/** One flat list: a row that changes its section keeps its focus and its dialog. */
function RoomList({ sections, showRepo, picked, onFocus }: RoomListProps) {
  const held = useStore(state => state.heldOrder)
  const list = useRef<HTMLDivElement>(null)
  const cards = new Map(sections.flatMap(({ rows }) => rows.map(({ card }) => [idOf(card), card])))
  const order = sections.flatMap(({ section, rows }) => [
    section,
    ...rows.map(({ card }) => idOf(card)),
  ])
  const shown = inHeldOrder(order, held, isSection)
  useHeldOrder(list, shown)
  return (
    <div className="room-list" ref={list}>
      {shown.map(key => {
        if (isSection(key)) {
          return (
            <h2 key={key} data-section={key}>
              {t.nextSessions.sections[key]}
            </h2>
          )
        }
        const card = cards.get(key)
        return (
          card && (
            <SessionRow
              key={key}
              card={card}
              showRepo={showRepo}
              on={key === picked}
              onFocus={onFocus}
            />
          )
        )
      })}
    </div>
  )
}

const idOf = (card: CardData) => card.sessionId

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
