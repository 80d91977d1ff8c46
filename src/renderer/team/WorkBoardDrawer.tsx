import './work-board.css'
import { type ReactNode, useEffect, useRef } from 'react'
import { t } from '../../shared/i18n'
import {
  WORK_COLUMNS,
  type WorkBoardView,
  type WorkColumn,
  type WorkTarget,
} from '../../shared/team/work-board'
import { AppDrawer } from '../drawers/AppDrawer'
import { Mark } from '../icons/Mark'
import { useNavigation } from '../navigation/use-navigation'
import { useShownCard } from '../session/use-focused'
import { useDispatch } from '../store/use-store'
import { WorkCardButton } from './WorkCardButton'

/** All that a manager's team has under way, by whose move it is. */
export function WorkBoardDrawer() {
  const card = useShownCard()
  const dispatch = useDispatch()
  const { open } = useNavigation()
  const leads = card?.teamRole === 'manager'
  const managerId = leads ? card.sessionId : null
  useEffect(() => {
    if (managerId !== null) window.quorl.workBoardOpened(managerId).catch(() => {})
    // It belongs to the manager on the screen.
    else dispatch({ type: 'drawer', drawer: null })
  }, [managerId, dispatch])
  if (!leads) return null

  const view = card.workBoard ?? null
  const go = (target: WorkTarget) => {
    dispatch({ type: 'drawer', drawer: null })
    if (target.kind === 'member') open(target.sessionId)
    if (target.kind === 'talk') dispatch({ type: 'revealInChat', text: target.text })
  }
  const read = () => {
    window.quorl.refreshWorkBoard(card.sessionId).catch(() => {})
  }
  return (
    <AppDrawer
      name="workBoard"
      title={t.workBoard.title}
      closeLabel={t.workBoard.close}
      className="work-board"
      heading={
        <div>
          <h2>{t.workBoard.title}</h2>
          <Status view={view} onRead={read} />
        </div>
      }
    >
      <div className="drawer-body work-columns" data-repo-path={card.repoPath}>
        {WORK_COLUMNS.map(name => (
          <Column key={name} name={name} view={view} onCard={go} />
        ))}
      </div>
    </AppDrawer>
  )
}

interface ColumnProps {
  name: WorkColumn
  view: WorkBoardView | null
  onCard(target: WorkTarget): void
}

function Column({ name, view, onCard }: ColumnProps) {
  const texts = t.workBoard
  const cards = view?.board.columns[name] ?? []
  const more = view?.board.doneMore ?? 0
  const meaning = texts.columnMeaning[name]
  return (
    <section className={name} aria-label={meaning} data-column={name}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it tells what the column means */}
      <h3 className="work-head" tabIndex={0} title={meaning}>
        {texts.columns[name]}
        {name === 'turn' && cards.length > 0 && <Mark kind="you" />}
        <span className="work-count figures">{cards.length + (name === 'done' ? more : 0)}</span>
      </h3>
      {cards.map(card => (
        <WorkCardButton key={card.key} card={card} onPress={onCard} />
      ))}
      {cards.length === 0 && <p className="note">{texts.columnEmpty}</p>}
      {name === 'done' && cards.length > 0 && (
        <p className="note">{more > 0 ? texts.doneMore(more) : texts.doneTodayOnly}</p>
      )}
    </section>
  )
}

/** How old the board is, and what of it couldn't be read. */
function Status({ view, onRead }: { view: WorkBoardView | null; onRead(): void }) {
  const texts = t.workBoard
  const { at = null, reading = false, failedAt = null, githubFailedAt = null } = view ?? {}
  // The button goes away when it is pressed; the keyboard stays in the drawer.
  const line = useRef<HTMLParagraphElement>(null)
  const press = () => {
    line.current?.focus()
    onRead()
  }
  const again = (label: string) => (
    <>
      {' · '}
      <button type="button" className="link" onClick={press} data-work-board="read">
        {label}
      </button>
    </>
  )
  let status: ReactNode
  if (reading) {
    status = (
      <>
        <Mark kind="aside" /> {at === null ? texts.readingFirst : texts.reading(clock(at))}
      </>
    )
  } else if (failedAt !== null) {
    status = (
      <>
        <Mark kind="err" /> {texts.failed(clock(failedAt))}
        {again(texts.retry)}
      </>
    )
  } else {
    status = (
      <>
        {at === null ? texts.never : texts.updatedAt(clock(at))}
        {again(texts.refresh)}
      </>
    )
  }
  return (
    <>
      <p className="note work-status" ref={line} tabIndex={-1} data-work-board="status">
        {status}
      </p>
      {githubFailedAt !== null && (
        <p className="note work-status">
          <Mark kind="err" /> {texts.githubFailed(clock(githubFailedAt))}
        </p>
      )}
    </>
  )
}

function clock(at: number): string {
  return new Date(at).toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' })
}
