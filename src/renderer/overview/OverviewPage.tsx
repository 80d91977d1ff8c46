import './overview.css'
import { useMemo, useRef, useState } from 'react'
import { t } from '../../shared/i18n'
import { useRepoAccounts } from '../accounts/use-repo-accounts'
import { useAges } from '../bridge/use-ages'
import { Spinner } from '../motion/marks'
import { RepoPicker } from '../new-session/RepoPicker'
import { useLaunchTeam } from '../new-session/use-launch-team'
import { ListGapNote } from '../notices/ListGapNote'
import { SetupNeeds } from '../settings/setup/SetupNeeds'
import { useDispatch, useStore } from '../store/use-store'
import { accountOfRepo, nextResetAt, pressedRepoMeters } from '../usage/account-usage'
import { useResetTick } from '../usage/use-reset-tick'
import { Band } from './Band'
import { FolderHead } from './FolderHead'
import { toOverviewTotals } from './overview-totals'
import { RepoTabs } from './RepoTabs'
import { RepoUsage } from './RepoUsage'
import { soleRepoTarget } from './repo-tabs'
import { SessionGrid } from './SessionGrid'
import { useListKeys } from './use-list-keys'
import { useRepoTabs } from './use-repo-tabs'
import { useVisibleList } from './use-visible-list'

/** The list of sessions. */
export function OverviewPage() {
  const cards = useStore(state => state.cards)
  const accounts = useStore(state => state.accounts)
  const gap = useStore(state => state.listGap)
  const picking = useStore(state => state.picking)
  const [teaming, setTeaming] = useState(false)
  const dispatch = useDispatch()
  const launchTeam = useLaunchTeam()
  const list = useVisibleList()
  const { rows, openFolder, repo } = list
  const repoTabs = useRepoTabs()
  const { tabs } = repoTabs
  const totals = useMemo(() => toOverviewTotals(cards ?? []), [cards])

  const statuses = useRepoAccounts(tabs.map(tab => tab.repoPath))
  const resets = accounts.flatMap(account => nextResetAt(account.limits) ?? [])
  useResetTick(resets.length > 0 ? Math.min(...resets) : null)
  const target = soleRepoTarget(tabs, repo)
  const account = target && accountOfRepo(accounts, statuses[target.repoPath])

  // ⌘N works in a team's folder too, whose sessions only its manager starts.
  const group = openFolder?.team ? null : openFolder

  const strip = useRef<HTMLDivElement>(null)
  const grid = useRef<HTMLDivElement>(null)
  useListKeys({ tabs: strip, grid })
  useAges()

  return (
    <div className="overview">
      <header className="overview-head">
        <Band
          totals={cards && totals}
          several={tabs.length > 1}
          canStart={!openFolder?.team}
          onNewTeam={() => setTeaming(true)}
        />
        {openFolder ? (
          <FolderHead key={openFolder.key} folder={openFolder} />
        ) : (
          <RepoTabs
            ref={strip}
            list={repoTabs}
            selected={repo}
            total={totals.all}
            limits={pressedRepoMeters(tabs, statuses, accounts)}
            onSelect={chosen => dispatch({ type: 'selectRepo', repo: chosen })}
          />
        )}
      </header>
      <ListGapNote />
      {rows.length > 0 ? (
        <SessionGrid list={list} grid={grid} docked={account !== null} />
      ) : (
        <main className="overview-body">
          {cards ? (
            <SetupNeeds>
              <p className="empty">{!gap && t.overview.empty}</p>
            </SetupNeeds>
          ) : (
            <p className="empty late">
              <Spinner /> {t.overview.loading}
            </p>
          )}
        </main>
      )}
      {account && <RepoUsage account={account} />}
      {picking && (
        <RepoPicker
          initialQuery={openFolder?.repo ?? repo}
          group={group && { id: group.key, name: group.name }}
          onClose={() => dispatch({ type: 'picking', open: false })}
        />
      )}
      {teaming && (
        <RepoPicker
          initialQuery={repo}
          team={{ onStart: launchTeam }}
          onClose={() => setTeaming(false)}
        />
      )}
    </div>
  )
}
