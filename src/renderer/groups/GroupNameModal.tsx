import { useLayoutEffect, useRef, useState } from 'react'
import { t } from '../../shared/i18n'
import type { ActionResult } from '../../shared/result'
import { isComposing } from '../keys/is-composing'
import { Modal } from '../modal/Modal'
import { useOneShot } from '../modal/use-one-shot'
import { Spinner } from '../motion/marks'

interface GroupNameModalProps {
  title: string
  submitLabel: string
  initialName: string
  onSubmit(name: string): Promise<ActionResult>
  onClose(): void
}

/** Asks what a group is called, when it is made and later. */
export function GroupNameModal(props: GroupNameModalProps) {
  const { title, submitLabel, initialName, onSubmit, onClose } = props
  const [name, setName] = useState(initialName)
  const field = useRef<HTMLInputElement>(null)
  const { busy, error, run } = useOneShot(onClose, t.overview.groupSaveFailed)
  const trimmed = name.trim()
  const submit = () => {
    if (trimmed !== '') run(() => onSubmit(trimmed))
  }

  useLayoutEffect(() => field.current?.select(), [])

  return (
    <Modal title={title} name="group-name" closable={!busy} onClose={onClose} initialFocus={field}>
      {busy && (
        <p className="modal-wait tone-running" role="status">
          <Spinner /> {t.overview.saving}
        </p>
      )}
      {error && (
        <p className="failure" role="alert" data-group-error="">
          {error}
        </p>
      )}
      <input
        ref={field}
        className="field"
        aria-label={t.overview.groupName}
        placeholder={t.overview.groupName}
        value={name}
        disabled={busy}
        onChange={event => setName(event.target.value)}
        onKeyDown={event => {
          if (event.key !== 'Enter' || isComposing(event.nativeEvent)) return
          event.preventDefault()
          submit()
        }}
      />
      <div className="modal-actions">
        <button
          type="button"
          className="btn primary"
          disabled={busy || trimmed === ''}
          onClick={submit}
        >
          {submitLabel}
        </button>
        <button type="button" className="btn" disabled={busy} onClick={onClose}>
          {t.common.cancel}
        </button>
      </div>
    </Modal>
  )
}
