import './mail-send-card.css'
import { useContext, useState } from 'react'
import { t } from '../../../shared/i18n'
import { type ActionResult, refuse } from '../../../shared/result'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { useOneShot } from '../../modal/use-one-shot'
import { RowServices } from '../row-services'

type MailSend = ChatItemOf<'mailSend'>

/** A draft as it stands in Gmail. It goes out only by a press on this card. */
export function MailSendCard({ item }: { item: MailSend }) {
  const { account, to, cc, bcc, subject, attachments, status } = item
  const texts = t.mail.send.card
  const open = status === 'open'
  const [answers, setAnswers] = useState(0)
  const lines: [label: string, value: string][] = [
    [texts.account, account],
    [texts.to, to],
    [texts.cc, cc],
    [texts.bcc, bcc],
    [texts.subject, subject],
    [texts.attachments, attachments.join('、')],
  ]
  return (
    <section
      className={open ? 'ask-card' : 'ask-card settled'}
      data-chat="mail-send"
      data-mail-send={item.draftId}
      data-mail-send-status={status}
    >
      <header className="ask-head">
        {open && <i className="dot" />}
        {open ? texts.title : texts.done[status]}
      </header>
      <dl className="mail-lines">
        {lines
          .filter(([, value]) => value !== '')
          .map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
      </dl>
      {item.body !== '' && <div className="mail-body">{item.body}</div>}
      {/* Made anew after each answer: a changed draft is asked about again on the same card. */}
      {open && <Answer key={answers} item={item} onDone={() => setAnswers(answers + 1)} />}
    </section>
  )
}

function Answer({ item, onDone }: { item: MailSend; onDone(): void }) {
  const { onAnswerMailSend = cannotSend } = useContext(RowServices)
  const texts = t.mail.send.card
  const { busy, error, run } = useOneShot(onDone)
  const [sending, setSending] = useState(false)
  const answer = (send: boolean) => {
    setSending(send)
    run(() => onAnswerMailSend(item.draftId, send).catch(() => refuse(texts.failed)))
  }
  return (
    <>
      <p className="note">{texts.note}</p>
      <div className="ask-buttons">
        <button
          type="button"
          className="btn primary"
          data-mail-send-action="send"
          disabled={busy}
          onClick={() => answer(true)}
        >
          {busy && sending ? texts.sending : texts.send}
        </button>
        <button
          type="button"
          className="btn"
          data-mail-send-action="decline"
          disabled={busy}
          onClick={() => answer(false)}
        >
          {texts.decline}
        </button>
      </div>
      {error !== null && (
        <p className="failure" role="alert" data-mail-send="error">
          {error}
        </p>
      )}
    </>
  )
}

/** A conversation that is only read. */
const cannotSend = async (): Promise<ActionResult> => refuse(t.mail.send.settled)
