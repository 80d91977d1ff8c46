import { useEffect, useRef, useState } from 'react'
import { GrowingList } from '../../shared/growing-list'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { ChatItem } from '../../shared/session/chat-item'
import { Boundary } from '../boundary/Boundary'
import { ChatPane } from '../chat/ChatPane'
import { handsFree } from '../keys/hands-free'
import { type FoundSession, headingOf } from './find-session'
import { RowActions, type RowWork } from './RowActions'
import { RowStatus } from './row-parts'

interface TrashConversationProps extends FoundSession {
  work: RowWork
}

/** What was said in a removed session. Nothing in it can be answered any more. */
export function TrashConversation({ item, inBundle, work }: TrashConversationProps) {
  const { items, failure } = useTrashedChat(item.sessionId)
  const heading = headingOf(item)
  return (
    <>
      <div className="trash-conversation-head" data-trash="conversation-head">
        <b className="clip" title={heading}>
          {heading}
        </b>
        {!inBundle && <RowActions id={item.sessionId} busy={item.busy} work={work} />}
        <RowStatus {...item} />
      </div>
      <div className="trash-conversation" data-trash="conversation" data-repo-path={item.repoPath}>
        {items?.length ? (
          <Boundary
            of={items}
            instead={reason => <p className="empty">{t.session.logUnreadable(reason)}</p>}
          >
            <ChatPane
              items={items}
              working={false}
              onRespondPermission={() => {}}
              onAnswerQuestions={() => {}}
              loadToolResult={id => window.quorl.toolResult(item.sessionId, id)}
            />
          </Boundary>
        ) : (
          <p className="empty">
            {failure !== null
              ? t.session.logUnreadable(failure)
              : items
                ? t.trash.noConversation
                : t.trash.loading}
          </p>
        )}
      </div>
    </>
  )
}

export function BackButton({ onBack }: { onBack(): void }) {
  const button = useRef<HTMLButtonElement>(null)
  // The row that was pressed has gone with the list.
  useEffect(() => {
    if (handsFree()) button.current?.focus()
  }, [])
  return (
    <button
      type="button"
      className="btn quiet trash-back"
      data-trash="back"
      aria-label={t.trash.backAria}
      ref={button}
      onClick={onBack}
    >
      {t.trash.back}
    </button>
  )
}

/**
 * The items are null until they are there. Whoever reads that nothing was said may delete the
 * session for good, so a failure isn't shown as an empty conversation.
 */
function useTrashedChat(id: string) {
  const [items, setItems] = useState<GrowingList<ChatItem> | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  useEffect(() => {
    let open = true
    window.quorl.trashConversation(id).then(
      list => open && setItems(GrowingList.of(list)),
      error => open && setFailure(messageOf(error)),
    )
    return () => {
      open = false
    }
  }, [id])
  return { items, failure }
}
