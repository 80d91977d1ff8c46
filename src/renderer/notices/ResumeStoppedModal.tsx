import './resume-stopped.css'
import { useLayoutEffect, useRef, useState } from 'react'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { sessionHeading } from '../../shared/session/heading'
import { stopKindLabel } from '../../shared/session/stop-reason'
import { Modal } from '../modal/Modal'
import { useOneShot } from '../modal/use-one-shot'
import { Spinner } from '../motion/marks'
import { TextArea } from '../text-area/TextArea'

const TEXT_ID = 'resume-stopped-text'

interface ResumeStoppedModalProps {
  /** As they were when the dialog was opened: those that are resumed run on while it is open. */
  cards: CardData[]
  onClose(): void
}

/** Sends one instruction to all sessions that stopped for a reason from outside. */
export function ResumeStoppedModal({ cards, onClose }: ResumeStoppedModalProps) {
  /** Not reached yet. One list for what is shown, counted and sent. */
  const [remaining, setRemaining] = useState(cards)
  const [text, setText] = useState<string>(t.overview.stopped.defaultText)
  const box = useRef<HTMLTextAreaElement>(null)
  const texts = t.overview.stopped
  const { busy, error, run } = useOneShot(onClose)
  const instruction = text.trim()

  useLayoutEffect(() => box.current?.select(), [])

  const submit = () => {
    if (instruction === '') return
    run(async () => {
      const ids = remaining.map(card => card.sessionId)
      const { failed } = await window.quorl.resumeStopped(instruction, ids)
      if (failed.length === 0) return { ok: true }
      setRemaining(remaining.filter(card => failed.some(({ id }) => id === card.sessionId)))
      const reasons = failed.map(({ reason }) => reason).join(' / ')
      return { ok: false, reason: texts.resumeFailed(failed.length, reasons) }
    })
  }

  return (
    <Modal
      title={texts.title}
      name="resume-stopped"
      closable={!busy}
      onClose={onClose}
      onSubmit={submit}
      initialFocus={box}
    >
      {busy && (
        <p className="modal-wait tone-running" role="status">
          <Spinner /> {texts.sending}
        </p>
      )}
      {error && (
        <p className="failure" role="alert" data-resume-error="">
          {error}
        </p>
      )}
      <ul className="resume-targets">
        {remaining.map(card => {
          const name = sessionHeading(card.title, card.firstRequest) || card.repo
          return (
            <li key={card.sessionId} data-resume-target="">
              <span className="clip" title={name}>
                {name}
              </span>
              <span className="muted">{reasonLabel(card)}</span>
            </li>
          )
        })}
      </ul>
      <div className="label">
        <label htmlFor={TEXT_ID}>{texts.instruction}</label>
        <TextArea
          ref={box}
          id={TEXT_ID}
          className="field resume-text"
          rows={3}
          value={text}
          disabled={busy}
          onChange={event => setText(event.target.value)}
        />
      </div>
      <div className="modal-actions">
        <button
          type="button"
          className="btn primary"
          disabled={busy || instruction === ''}
          onClick={submit}
        >
          {texts.resume(remaining.length)}
        </button>
        <button type="button" className="btn" disabled={busy} onClick={onClose}>
          {t.common.cancel}
        </button>
      </div>
    </Modal>
  )
}

function reasonLabel({ stopReason }: CardData): string {
  return stopKindLabel(stopReason?.kind ?? 'api_error')
}
