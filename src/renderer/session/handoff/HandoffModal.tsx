import { useRef, useState } from 'react'
import { t } from '../../../shared/i18n'
import { Modal } from '../../modal/Modal'

interface HandoffModalProps {
  /** The worktree has uncommitted changes. */
  parentDirty: boolean
  initialText: string
  onStart(text: string): void
  /** Gets the text that is left in the box. */
  onClose(text: string): void
}

/**
 * Asks for one sentence. Which part of the conversation it means needs no answer: the whole of it is
 * read when the handoff is written.
 */
export function HandoffModal(props: HandoffModalProps) {
  const { parentDirty, initialText, onStart, onClose } = props
  const texts = t.focus.handoffModal
  const [text, setText] = useState(initialText)
  const field = useRef<HTMLTextAreaElement>(null)
  const trimmed = text.trim()
  const submit = () => {
    if (trimmed !== '') onStart(trimmed)
  }
  const close = () => onClose(text)
  return (
    <Modal
      title={texts.title}
      name="handoff"
      onClose={close}
      onSubmit={submit}
      initialFocus={field}
    >
      <p>{texts.body}</p>
      <textarea
        ref={field}
        className="field"
        data-handoff="text"
        rows={4}
        aria-label={texts.title}
        placeholder={texts.placeholder}
        value={text}
        onChange={event => setText(event.target.value)}
      />
      {parentDirty && (
        <p className="tone-waiting" data-handoff="notice">
          {texts.dirty}
        </p>
      )}
      <div className="modal-actions">
        <button
          type="button"
          className="btn primary"
          data-handoff="start"
          disabled={trimmed === ''}
          onClick={submit}
        >
          {texts.run}
        </button>
        <button type="button" className="btn" onClick={close}>
          {t.common.cancel}
        </button>
      </div>
    </Modal>
  )
}
