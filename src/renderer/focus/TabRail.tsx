import './tab-rail.css'
import type { ComponentProps, ReactNode, Ref } from 'react'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { TABS, type TabKey, type TabMark, tabLabel, tabMarkOf } from '../../shared/session/tabs'
import { Icon, type IconName } from '../icons/Icon'
import { Beat, Halo } from '../motion/marks'
import { NameTag } from '../name-tag/NameTag'
import { useQuietAfterPress } from '../name-tag/use-quiet-after-press'
import type { SessionActions } from '../session/session-actions'
import { useBranchButton } from '../session/sub/use-branch-button'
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
              <MarkOnTab mark={tabMarkOf(key, { card, tab: null, changeCount })} />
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
        sessionId={card.sessionId}
        kind={removeKindOf(card.state)}
        onRemove={actions.remove}
      />
    </nav>
  )
}

function SubButton({ sessionId, actions }: { sessionId: string; actions: SessionActions }) {
  const { open, mark, toggle } = useBranchButton(sessionId, actions)
  return (
    <RailButton
      data-sub="open"
      icon="subSession"
      name={t.focus.askSub}
      aria-pressed={open}
      onClick={toggle}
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

function RailButton({ icon, name, children, onClick, ...rest }: RailButtonProps) {
  const { hush, handlers } = useQuietAfterPress()
  return (
    <NameTag
      side="right"
      button={
        <button
          type="button"
          className="btn quiet icon"
          aria-label={name}
          {...rest}
          {...handlers}
          onClick={event => {
            hush()
            onClick?.(event)
          }}
        >
          <Icon name={icon} size={18} />
          {children}
        </button>
      }
    >
      {name}
    </NameTag>
  )
}

function MarkOnTab({ mark }: { mark: TabMark | null }): ReactNode {
  if (!mark) return null
  return (
    <span className="tab-mark figures" data-tab-mark={mark.kind === 'you' ? 'attn' : mark.name}>
      {mark.kind === 'you' ? <Halo /> : mark.n < 1000 ? mark.n : '999+'}
    </span>
  )
}
