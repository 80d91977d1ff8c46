import { memo, useContext, useMemo, useState } from 'react'
import { isSearched } from '../../shared/chat-search'
import { t } from '../../shared/i18n'
import type { ChatItem, ChatItemOf } from '../../shared/session/chat-item'
import { readDraft } from '../../shared/style/compose'
import { Boundary } from '../boundary/Boundary'
import { Markdown } from '../markdown/Markdown'
import { RowScope } from '../row-memory/row-memory'
import { RowServices } from './row-services'
import { HandoffRow, HostRow, RebuildRow } from './rows/FoldedRow'
import { InstructionRow } from './rows/InstructionRow'
import { InstructionsRow, PremiseRow } from './rows/InstructionsRow'
import { MailSendCard } from './rows/MailSendCard'
import { PermissionCard } from './rows/PermissionCard'
import { QuestionCard } from './rows/QuestionCard'
import { ShellRow } from './rows/ShellRow'
import { TeamLetterRow, TeamRow } from './rows/TeamRows'
import { ToolRow } from './rows/ToolRow'

interface ItemProps {
  item: ChatItem
  /** Of the instruction that it belongs to, from 1. Only the instruction itself tells it. */
  number?: number
}

interface ChatRowProps extends ItemProps {
  /** It was there before, and only comes into view. */
  still: boolean
}

export const ChatRow = memo(
  function ChatRow({ item, number, still }: ChatRowProps) {
    // Whatever it was when it was drawn first: a row that arrives must not stop half way.
    const [wasThere] = useState(still)
    return (
      <div
        className={`chat-row ${item.kind}`}
        data-vrow={item.id}
        data-still={wasThere ? '' : undefined}
        {...findHandles(item)}
      >
        <ItemBody item={item} number={number} />
      </div>
    )
  },
  (before, now) => before.item === now.item && before.number === now.number,
)

/** For the element that holds an item: how the search finds its way there. */
export function findHandles(item: ChatItem) {
  return { 'data-find-item': item.id, 'data-find-skip': isSearched(item) ? undefined : '' }
}

export function ItemBody({ item, number = 0 }: ItemProps) {
  return (
    <RowScope value={item.id}>
      <Boundary
        of={item}
        instead={reason => <p className="notice">{t.session.logUnreadable(reason)}</p>}
      >
        {drawItem(item, number)}
      </Boundary>
    </RowScope>
  )
}

function drawItem(item: ChatItem, number: number) {
  switch (item.kind) {
    case 'user':
      return <InstructionRow item={item} number={number} />
    case 'assistant':
      return <ReplyRow item={item} />
    case 'tool':
      return <ToolRow item={item} />
    case 'shell':
      return <ShellRow item={item} />
    case 'permission':
      return <PermissionCard item={item} />
    case 'question':
      return <QuestionCard item={item} />
    case 'host':
      return <HostRow item={item} />
    case 'handoff':
      return <HandoffRow item={item} />
    case 'rebuild':
      return <RebuildRow item={item} />
    case 'team':
      return <TeamRow item={item} />
    case 'team-letter':
      return <TeamLetterRow item={item} />
    case 'premise':
      return <PremiseRow item={item} />
    case 'instructions':
      return <InstructionsRow item={item} />
    case 'mailSend':
      return <MailSendCard item={item} />
    case 'mail':
      return (
        <p className="notice" data-chat="mail">
          {item.text}
        </p>
      )
    case 'notice':
      return <NoticeRow item={item} />
  }
}

function NoticeRow({ item }: { item: ChatItemOf<'notice'> }) {
  const { onOpenRepoPage } = useContext(RowServices)
  return (
    <div className="notice" data-chat="notice">
      {item.markdown ? (
        <Markdown text={item.text} />
      ) : (
        <p>
          {item.text}{' '}
          {item.setup && onOpenRepoPage && (
            <button type="button" className="link" onClick={() => onOpenRepoPage('setup')}>
              {t.chat.openSetup}
            </button>
          )}
        </p>
      )}
    </div>
  )
}

function ReplyRow({ item }: { item: ChatItemOf<'assistant'> }) {
  const { onQuote } = useContext(RowServices)
  const holdsDrafts = useMemo(() => readDraft(item.text) !== null, [item.text])
  return (
    <div className={holdsDrafts ? 'reply drafts' : 'reply'} data-chat="assistant">
      <Markdown text={item.text} refs />
      {onQuote && (
        <button
          type="button"
          className="btn small reply-quote"
          data-sub="quote"
          data-find-skip=""
          onClick={() => onQuote(item.text)}
        >
          {t.chat.toMain}
        </button>
      )}
    </div>
  )
}
