import { useEffect, useRef, useState } from 'react'
import type { MergeBar, MergeMethod, PrView } from '../../shared/github/github-view'
import { t } from '../../shared/i18n'
import { refuse } from '../../shared/result'
import { Modal } from '../modal/Modal'
import { useOneShot } from '../modal/use-one-shot'
import { useToast } from '../toast/Toasts'
import { barText } from './merge-texts'

interface MergeModalProps {
  view: PrView
  /** As it was read last. */
  now: MergeBar
  onClose(): void
  onMerged(): void
}

/** Asks before the one thing that is done on GitHub from here. */
export function MergeModal({ view, now, onClose, onMerged }: MergeModalProps) {
  const { owner, repo, number, baseRef, methods } = view
  const texts = t.github
  const notify = useToast()
  const cancel = useRef<HTMLButtonElement>(null)
  const [method, setMethod] = useState<MergeMethod>(methods[0] ?? 'merge')
  const { busy, error, run } = useOneShot(onMerged)
  useEffect(() => {
    if (error !== null) notify('error', error)
  }, [error, notify])

  // While GitHub still compares the branches it can be asked: it refuses by itself.
  const hindered = !now.canMerge && now.kind !== 'computing'
  const merge = async () => {
    const result = await window.quorl.mergeGithubPr({ owner, repo, number }, method)
    return result.ok ? result : refuse(texts.mergeFailed(result.reason))
  }
  return (
    <Modal
      title={texts.mergeTitle(number, baseRef)}
      name="github-merge"
      closable={!busy}
      onClose={onClose}
      // Enter alone must not do what can't be undone.
      initialFocus={cancel}
    >
      <p>{texts.mergeNote}</p>
      {hindered && !busy && (
        <p className="failure" role="alert">
          {barText(now, baseRef)}
        </p>
      )}
      <fieldset className="segments" aria-label={texts.mergeMethod} disabled={busy}>
        {methods.map(one => (
          <button
            key={one}
            type="button"
            aria-pressed={one === method}
            data-github-method={one}
            onClick={() => setMethod(one)}
          >
            {one}
          </button>
        ))}
      </fieldset>
      <div className="modal-actions">
        <button
          type="button"
          className="btn primary"
          disabled={busy || hindered}
          data-github="merge-confirm"
          onClick={() => run(merge)}
        >
          {busy ? texts.merging : texts.mergeConfirm}
        </button>
        <button type="button" className="btn" ref={cancel} disabled={busy} onClick={onClose}>
          {texts.cancel}
        </button>
      </div>
    </Modal>
  )
}
