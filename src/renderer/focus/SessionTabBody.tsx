import type { ReactNode } from 'react'
import type { GrowingList } from '../../shared/growing-list'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import type { ChatItem } from '../../shared/session/chat-item'
import type { TabKey } from '../../shared/session/tabs'
import { ChatPane } from '../chat/ChatPane'
import type { SessionControls } from './use-session-controls'

export interface PaneProps {
  card: CardData
  controls: SessionControls
  items: GrowingList<ChatItem>
}

/**
 * The panes by tab. A tab without one isn't offered anywhere. Only the chosen one exists; what it has
 * to keep meanwhile is kept outside of it.
 */
const PANES: { [Key in TabKey]?: (props: PaneProps) => ReactNode } = { chat: Conversation }

export function hasPane(tab: TabKey): boolean {
  return tab in PANES
}

export function SessionTabBody(props: PaneProps) {
  const Pane = PANES[props.controls.tab]
  return Pane && <Pane key={props.card.sessionId} {...props} />
}

function Conversation({ controls, items }: PaneProps) {
  const { isPending, actions, reveal } = controls
  return (
    <div className="session-pane" data-pane="chat">
      {isPending ? (
        <p className="empty">{t.focus.notStarted}</p>
      ) : (
        <ChatPane
          items={items}
          onRespondPermission={actions.respondPermission}
          onAnswerQuestions={actions.answerQuestions}
          loadToolResult={actions.loadToolResult}
          findable
          reveal={reveal}
        />
      )}
    </div>
  )
}
