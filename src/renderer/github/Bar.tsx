import type { MergeBar } from '../../shared/github/github-view'
import { t } from '../../shared/i18n'
import { barText, barTone, checksText } from './merge-texts'

interface BarProps {
  merge: MergeBar
  baseRef: string
  /** It is being merged. */
  busy: boolean
  onMerge(): void
}

/** Whether it can be merged, and the way to do it, in one place whatever is read above. */
export function Bar({ merge, baseRef, busy, onMerge }: BarProps) {
  const { kind, canMerge, failed } = merge
  const named = failed.length > 0 ? `　${t.github.bar.failedNames(failed.join(', '))}` : ''
  return (
    <footer className="github-bar" data-github="bar" data-github-bar={kind}>
      <i className={`dot ${barTone(kind)}`} />
      <div role="status">
        <b>{barText(merge, baseRef)}</b>
        <p className="note">
          {checksText(merge)}
          {named}
        </p>
      </div>
      {kind !== 'merged' && (
        <button
          type="button"
          className={canMerge ? 'btn primary' : 'btn'}
          disabled={!canMerge || busy}
          data-github="merge"
          onClick={onMerge}
        >
          {busy ? t.github.merging : t.github.merge}
        </button>
      )}
    </footer>
  )
}
