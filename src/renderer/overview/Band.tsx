import type { ReactNode } from 'react'
import { t } from '../../shared/i18n'
import { useDispatch } from '../store/use-store'
import { AccountButton, SetupButton, TrashButton, WorktimeButton } from './BandButtons'
import { BandNotices } from './BandNotices'
import type { OverviewTotals } from './overview-totals'
import { TotalsLine } from './TotalsLine'

interface BandProps {
  /** Null until the sessions are known. */
  totals: OverviewTotals | null
  /** There are several repositories. */
  several: boolean
  onNewTeam(): void
  /** Sessions of a team are started by its manager. */
  canStart: boolean
}

/** The top of the list: how it all stands, and what to do next. */
export function Band({ totals, several, canStart, onNewTeam }: BandProps): ReactNode {
  const dispatch = useDispatch()
  return (
    <div className="band">
      <h1 className="brand">Vantrel</h1>
      {totals && <TotalsLine totals={totals} several={several} />}
      <BandNotices />
      <div className="band-buttons">
        <WorktimeButton />
        <TrashButton />
        <SetupButton />
        <AccountButton />
        <button type="button" className="btn" data-team-new="" onClick={onNewTeam}>
          {t.overview.team.newTeam}
        </button>
        {canStart && (
          <button
            type="button"
            className="btn primary"
            onClick={() => dispatch({ type: 'picking', open: true })}
          >
            {t.overview.newSession}
          </button>
        )}
      </div>
    </div>
  )
}
