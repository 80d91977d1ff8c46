import { Fragment } from 'react'
import { t } from '../../shared/i18n'
import type { OverviewTotals } from './overview-totals'

/** How it stands with all sessions. `several`: there are other repositories than the one shown. */
export function TotalsLine({ totals, several }: { totals: OverviewTotals; several: boolean }) {
  const texts = t.overview.totals
  const { running, background, parallel, aside, waiting, preparing, pending } = totals
  const parts = [
    <b key="running" className={running > 0 ? 'tone-running' : undefined}>
      {running} {texts.running}
    </b>,
    background > 0 && (
      <span key="background">
        {background} {texts.background}
      </span>
    ),
    parallel > 0 && (
      <span key="parallel" data-totals-parallel="">
        {parallel} {texts.parallel}
      </span>
    ),
    aside > 0 && (
      <span key="aside" className="tone-aside" data-totals-aside="">
        {aside} {texts.aside}
      </span>
    ),
    <b key="waiting" className={waiting > 0 ? 'tone-waiting' : undefined}>
      {waiting} {texts.waiting}
    </b>,
    preparing > 0 && (
      <span key="preparing">
        {preparing} {texts.preparing}
      </span>
    ),
    pending > 0 && (
      <span key="pending">
        {pending} {texts.pending}
      </span>
    ),
  ].filter(part => part !== false)
  return (
    <p className="totals figures" data-totals="">
      {several && texts.all}
      {parts.map((part, index) => (
        <Fragment key={part.key}>
          {index > 0 && ' · '}
          {part}
        </Fragment>
      ))}
    </p>
  )
}
