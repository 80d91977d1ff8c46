import { useContext } from 'react'
import { splitAttachments } from '../../../shared/attachments'
import { t } from '../../../shared/i18n'
import { twoDigits } from '../../../shared/numbers'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { HistoryAttachments } from '../attachments/HistoryAttachments'
import { RowServices } from '../row-services'
import { LongText } from './LongText'

/** Longer than this it is read, not glanced at. */
const HEADING_MAX = 160

/** What the user asked for. `number` counts the instructions of the conversation from 1. */
export function InstructionRow({ item, number }: { item: ChatItemOf<'user'>; number: number }) {
  const { look } = useContext(RowServices)
  const { body, paths } = splitAttachments(item.text)
  const attachments = paths.length > 0 && (
    <div data-find-skip="">
      <HistoryAttachments paths={paths} />
    </div>
  )
  if (look === 'next') {
    return (
      <section className="bubble" aria-label={t.chat.you} data-chat="user">
        {body !== '' && <LongText id={item.id} text={body} className="bubble-text" />}
        {item.via === 'remote' && (
          <p className="caption muted" data-find-skip="">
            {t.chat.viaRemote}
          </p>
        )}
        {attachments}
      </section>
    )
  }
  const kind = body.length <= HEADING_MAX ? 'instruction-text' : 'instruction-text long'
  return (
    <section className="instruction" data-chat="user">
      <h2 className="instruction-caption" data-find-skip="">
        {t.chat.you} <span className="figures">{twoDigits(number)}</span>
        {item.via === 'remote' && <span>{t.chat.viaRemote}</span>}
      </h2>
      {body !== '' && <LongText id={item.id} text={body} className={kind} />}
      {attachments}
    </section>
  )
}
