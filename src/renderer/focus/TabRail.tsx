import './tab-rail.css'
import type { ReactNode, Ref } from 'react'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { isAsked } from '../../shared/session/card-rules'
import { toSubMark } from '../../shared/session/sub-session'
import { isOpenTab, TABS, type TabKey, tabLabel } from '../../shared/session/tabs'
import { Icon } from '../icons/Icon'
import { Beat, Halo } from '../motion/marks'
import { NameTag } from '../name-tag/NameTag'
import { SESSION_DRAWERS } from '../session/SessionOverlays'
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
  actions: SessionActions
  removeRef: Ref<{ ask(): void }>
}

/** The views of one session, and far from them its removal. */
export function TabRail({ card, tab, changeCount, onSelect, actions, removeRef }: TabRailProps) {
  return (
    <nav className="tab-rail">
      {card.state !== 'pending' &&
        TABS.filter(isOpenTab).map(key => (
          <NameTag
            key={key}
            side="right"
            button={
              <button
                type="button"
                className="btn quiet icon"
                data-tab={key}
                aria-label={tabLabel(key)}
                aria-pressed={key === tab}
                onClick={() => onSelect(key)}
              >
                <Icon name={key} size={18} />
                <TabMark mark={tabMark(key, card, changeCount)} />
              </button>
            }
          >
            {tabLabel(key)}
          </NameTag>
        ))}
      {card.state !== 'pending' && SESSION_DRAWERS.sub && (
        <SubButton sessionId={card.sessionId} actions={actions} />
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
    <NameTag
      side="right"
      button={
        <button
          type="button"
          className="btn quiet icon"
          data-sub="open"
          aria-label={t.focus.askSub}
          aria-pressed={open}
          onClick={open ? actions.closeSubDrawer : actions.openSubDrawer}
        >
          <Icon name="subSession" size={18} />
          {mark && (
            <span className="tab-mark" data-tab-mark={mark}>
              {mark === 'running' ? <Beat small /> : <Halo />}
            </span>
          )}
        </button>
      }
    >
      {t.focus.askSub}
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
