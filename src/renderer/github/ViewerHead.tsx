import type { GithubView, PrView } from '../../shared/github/github-view'
import { type GithubLink, repoKeyOf } from '../../shared/github/links'
import { t } from '../../shared/i18n'
import { Icon } from '../icons/Icon'

interface ViewerHeadProps {
  target: GithubLink
  /** Null while it isn't known what stands there. */
  view: GithubView | null
  /** It belongs to the repository of the session on the screen, which needs no name. */
  atHome: boolean
  wide: boolean
  onWide(wide: boolean): void
  onOpenInBrowser(): void
}

/** What is read, and the ways out of it. The drawer's own button to close follows. */
export function ViewerHead({ target, view, atHome, wide, ...does }: ViewerHeadProps) {
  const { expand, shrink, openInBrowser } = t.github
  const number = view?.number ?? target.number
  return (
    <>
      <button
        type="button"
        className="btn quiet icon"
        aria-label={wide ? shrink : expand}
        aria-pressed={wide}
        data-github="expand"
        onClick={() => does.onWide(!wide)}
      >
        <Icon name={wide ? 'narrow' : 'widen'} size={14} />
      </button>
      <div className="github-title" data-github="title">
        {view?.kind === 'pr' && (
          <h2>
            <span className="clip" title={view.title}>
              {view.title}
            </span>
            <StateChip view={view} />
          </h2>
        )}
        <span className="mono faint clip" title={repoKeyOf(target)}>
          {atHome ? `#${number}` : `${repoKeyOf(target)} #${number}`}
        </span>
      </div>
      <button
        type="button"
        className="btn quiet small"
        data-github="browser"
        onClick={does.onOpenInBrowser}
      >
        {openInBrowser}
      </button>
    </>
  )
}

function StateChip({ view: { state, isDraft } }: { view: PrView }) {
  const shown = state === 'open' && isDraft ? 'draft' : state
  const tone = { open: 'pass', draft: 'hold' }[shown as string] ?? ''
  return (
    <span className={`github-chip ${tone}`} data-github-pr-state={shown}>
      {t.github.prState[shown]}
    </span>
  )
}
