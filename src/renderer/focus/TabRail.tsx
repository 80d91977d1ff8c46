import './tab-rail.css'
import type { ComponentProps, ReactNode, Ref } from 'react'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { isAsked } from '../../shared/session/card-rules'
import { toSubMark } from '../../shared/session/sub-session'
import { TABS, type TabKey, tabLabel } from '../../shared/session/tabs'
import { Icon, type IconName } from '../icons/Icon'
import { Beat, Halo } from '../motion/marks'
import { NameTag } from '../name-tag/NameTag'
import type { SessionActions } from '../session/session-actions'
import { useSessionView } from '../session/use-focused'
import { RemoveButton } from '../session-remove/RemoveButton'
import { removeKindOf } from '../session-remove/remove-words'

interface TabRailProps {
  card: CardData
  tab: TabKey
  /** How many files the session has changed. */
  changeCount: number
  onSelect(tab: TabKey): void
  onHandoff(): void
  onReaccount(): void
  actions: SessionActions
  removeRef: Ref<{ ask(): void }>
}

/** The views of one session, what can be done with it, and far from both its removal. */
export function TabRail(props: TabRailProps) {
  const { card, tab, changeCount, onSelect, onHandoff, onReaccount, actions, removeRef } = props
  return (
    <nav className="tab-rail">
      {card.state !== 'pending' && (
        <>
          {TABS.map(key => (
            <RailButton
              key={key}
              data-tab={key}
              icon={key}
              name={tabLabel(key)}
              aria-pressed={key === tab}
              onClick={() => onSelect(key)}
            >
              <TabMark mark={tabMark(key, card, changeCount)} />
            </RailButton>
          ))}
          <span className="tab-rail-gap" />
          <SubButton sessionId={card.sessionId} actions={actions} />
          <RailButton
            data-handoff="open"
            icon="handoff"
            name={t.focus.handoff}
            onClick={onHandoff}
          />
          <RailButton
            data-reaccount="open"
            icon="reaccount"
            name={t.focus.reaccount}
            onClick={onReaccount}
          />
        </>
      )}
      <RemoveButton
        key={card.sessionId}
        ref={removeRef}
        kind={removeKindOf(card.state)}
        onRemove={actions.remove}
        countUncommitted={actions.uncommittedFiles}
      />
    </nav>
  )
}

/** Opens the branch's drawer, and closes it: the drawer leaves this button in sight. */
function SubButton({ sessionId, actions }: { sessionId: string; actions: SessionActions }) {
  const open = useSessionView(sessionId, view => view.subOpen)
  const sub = useSessionView(sessionId, view => view.sub)
  const mark = sub && toSubMark({ ...sub, visible: open })
  return (
    <RailButton
      data-sub="open"
      icon="subSession"
      name={t.focus.askSub}
      aria-pressed={open}
      onClick={open ? actions.closeSubDrawer : actions.openSubDrawer}
    >
      {mark && (
        <span className="tab-mark" data-tab-mark={mark}>
          {mark === 'running' ? <Beat small /> : <Halo />}
        </span>
      )}
    </RailButton>
  )
}

interface RailButtonProps extends ComponentProps<'button'> {
  icon: IconName
  name: string
}

function RailButton({ icon, name, children, ...rest }: RailButtonProps) {
  return (
    <NameTag
      side="right"
      button={
        <button type="button" className="btn quiet icon" aria-label={name} {...rest}>
          <Icon name={icon} size={18} />
          {children}
        </button>
      }
    >
      {name}
    </NameTag>
  )
}

type Mark = { kind: 'attn' } | { kind: 'count' | 'running' | 'unread'; n: number } | null

/** What a tab has to tell from behind the one that is open. */
export function tabMark(key: TabKey, card: CardData, changeCount: number): Mark {
  if (key === 'chat') return isAsked(card) ? { kind: 'attn' } : null
  if (key === 'changes') return changeCount > 0 ? { kind: 'count', n: changeCount } : null
  if (key !== 'parallel') return null
  const running = card.backgroundTasks.length
  if (running > 0) return { kind: 'running', n: running }
  return card.parallelUnread > 0 ? { kind: 'unread', n: card.parallelUnread } : null
}

function TabMark({ mark }: { mark: Mark }): ReactNode {
  if (!mark) return null
  return (
    <span className="tab-mark figures" data-tab-mark={mark.kind}>
      {mark.kind === 'attn' ? <Halo /> : mark.n}
    </span>
  )
}
