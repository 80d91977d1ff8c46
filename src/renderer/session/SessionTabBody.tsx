import type { ReactNode } from 'react'
import type { GrowingList } from '../../shared/growing-list'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { hasLiveTurn } from '../../shared/session/card-rules'
import type { ChatItem } from '../../shared/session/chat-item'
import { isInTurn } from '../../shared/session/screen-rules'
import type { TabKey } from '../../shared/session/tabs'
import { Boundary } from '../boundary/Boundary'
import { ChatPane } from '../chat/ChatPane'
import type { ChatLook } from '../chat/chat-pane-props'
import { CardDraft } from '../chat/row-services'
import { CiTail } from '../ci/CiTail'
import { NextCiTail } from '../ci/NextCiTail'
import { useOpenRepoPage } from '../settings/open-repo-page'
import { AnalysisTab } from './analysis/AnalysisTab'
import { ChangesTab } from './changes/ChangesTab'
import { ParallelPane } from './parallel/ParallelPane'
import { TerminalTab } from './terminal/TerminalTab'
import { useSessionView } from './use-focused'
import type { SessionControls } from './use-session-controls'

export interface PaneProps {
  card: CardData
  controls: SessionControls
  items: GrowingList<ChatItem>
  /** Of the conversation. */
  look?: ChatLook
}

const PANES: Record<TabKey, (props: PaneProps) => ReactNode> = {
  chat: Conversation,
  analysis: AnalysisTab,
  changes: ChangesTab,
  parallel: ParallelPane,
  terminal: TerminalTab,
}

/** Only the chosen pane exists; what it has to keep meanwhile is kept outside of it. */
export function SessionTabBody(props: PaneProps) {
  const { tab } = props.controls
  const Pane = PANES[tab]
  const { sessionId } = props.card
  return (
    <Boundary
      of={`${tab} ${sessionId}`}
      instead={reason => <p className="empty">{t.session.logUnreadable(reason)}</p>}
    >
      <CardDraft value={props.controls.draft}>
        <Pane key={sessionId} {...props} />
      </CardDraft>
    </Boundary>
  )
}

function Conversation({ card, controls, items, look }: PaneProps) {
  const memory = useSessionView(card.sessionId, view => view.rowMemory)
  const whole = useSessionView(card.sessionId, view => view.whole)
  const unreadable = useSessionView(card.sessionId, view => view.unreadable)
  const { isPending, actions, reveal } = controls
  const openRepoPage = useOpenRepoPage()
  const Tail = look === 'next' ? NextCiTail : CiTail
  return (
    <div className="session-pane" data-pane="chat">
      {isPending ? (
        <p className="empty">{t.focus.notStarted}</p>
      ) : (
        <ChatPane
          items={items}
          look={look}
          tail={
            <>
              {unreadable !== null && (
                <p className="empty">{t.session.logUnreadable(unreadable)}</p>
              )}
              <Tail card={card} />
            </>
          }
          memory={memory}
          whole={whole}
          working={hasLiveTurn(card)}
          inTurn={isInTurn(card)}
          onRespondPermission={actions.respondPermission}
          onAnswerQuestions={controls.answerOnCard}
          onAnswerMailSend={actions.answerMailSend}
          onOpenRepoPage={page => openRepoPage(card, page)}
          onOpenBrief={actions.openBrief}
          questionBrief={card.brief}
          loadToolResult={actions.loadToolResult}
          shells={actions.shells}
          findable
          reveal={reveal}
        />
      )}
    </div>
  )
}
