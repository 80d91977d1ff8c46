import type { RefObject } from 'react'
import { briefCounts } from '../../../shared/github/brief-page'
import type { PrBriefView } from '../../../shared/github/pr-brief'
import { t } from '../../../shared/i18n'
import { useWritingTime } from './start-times'
import { Phases } from './writing'

interface BriefIndexProps {
  id: string
  view: PrBriefView | null
  /** Holds the sections that the buttons go to. */
  page: RefObject<HTMLElement | null>
}

/** Stays in sight while the page goes by: what there is, and whether anything can't be undone. */
export function BriefIndex({ id, view, page }: BriefIndexProps) {
  const { behavior, decisions, risks, aiCount, noRevert } = t.github.understand
  const ready = view?.state === 'ready'
  const writing = !view || view.state === 'making'
  const seconds = useWritingTime(id, writing)
  const counts = briefCounts(view?.brief ?? {})
  const rows = [
    { section: 'behaviors', name: behavior, count: counts.behaviors, more: null },
    {
      section: 'decisions',
      name: decisions,
      count: counts.decisions,
      more: counts.ai > 0 && aiCount(counts.ai),
    },
    {
      section: 'risks',
      name: risks,
      count: counts.risks,
      more: !!counts.noRevert && <span className="fail">{noRevert(counts.noRevert)}</span>,
    },
  ]
  return (
    <nav className="understand-index" data-understand="index">
      {rows.map(({ section, name, count, more }) => (
        <button
          key={section}
          type="button"
          className="btn small"
          data-understand-go={section}
          onClick={() => {
            const still = matchMedia('(prefers-reduced-motion: reduce)').matches
            const place = page.current?.querySelector(`[data-understand="${section}"]`)
            place?.scrollIntoView({ block: 'start', behavior: still ? 'auto' : 'smooth' })
          }}
        >
          {name}{' '}
          {(ready || count > 0) && (
            <span>
              {count}
              {more && <> · {more}</>}
            </span>
          )}
        </button>
      ))}
      {writing && <Phases phases={view?.phases} seconds={seconds} />}
    </nav>
  )
}
