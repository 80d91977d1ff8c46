import type { ReactNode } from 'react'
import { t } from '../../shared/i18n'
import { useDispatch, useStore } from '../store/use-store'
import { AccountButton, SetupButton, TrashButton, WorktimeButton } from './BandButtons'
import { BandNotices } from './BandNotices'
import type { OverviewTotals } from './overview-totals'
import { TotalsLine } from './TotalsLine'

/** What other features open. A button is drawn only with its opener. */
export interface BandOpeners {
  onOpenWorktime?(): void
  onOpenTrash?(): void
  trashCount?: number
  onSetup?(): void
  /** Something that the application needs is missing on this Mac. */
  setupAttention?: boolean
  onOpenAccounts?(): void
}

export interface BandProps extends BandOpeners {
  /** Null until the sessions are known. */
  totals: OverviewTotals | null
  /** There are several repositories. */
  several: boolean
  onNewTeam?(): void
  /** Sessions of a team are started by its manager. */
  canStart: boolean
}

/** The top of the list: how it all stands, and what to do next. */
export function Band(props: BandProps): ReactNode {
  const { totals, several, canStart, trashCount = 0, setupAttention = false } = props
  const { onOpenWorktime, onOpenTrash, onSetup, onOpenAccounts, onNewTeam } = props
  const accounts = useStore(state => (state.accountsFrom ? state.accounts : null))
  const dispatch = useDispatch()
  return (
    <div className="band">
      <b className="brand">Vantrel</b>
      {totals && <TotalsLine totals={totals} several={several} />}
      <BandNotices />
      <div className="band-buttons">
        {onOpenWorktime && <WorktimeButton onOpen={onOpenWorktime} />}
        {onOpenTrash && <TrashButton count={trashCount} onOpen={onOpenTrash} />}
        {onSetup && <SetupButton attention={setupAttention} onOpen={onSetup} />}
        <AccountButton accounts={accounts} onOpen={onOpenAccounts} />
        {onNewTeam && (
          <button type="button" className="btn" data-team-new="" onClick={onNewTeam}>
            {t.overview.team.newTeam}
          </button>
        )}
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
