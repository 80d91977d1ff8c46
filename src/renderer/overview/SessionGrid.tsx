import { type RefObject, useCallback, useMemo, useState } from 'react'
import { t } from '../../shared/i18n'
import { GroupNameModal } from '../groups/GroupNameModal'
import { useNavigation } from '../navigation/use-navigation'
import { useCardRun } from '../pending/use-card-run'
import type { OverviewRow } from '../store/overview-rows'
import { useHeldOrder } from '../store/use-held-order'
import { useDispatch } from '../store/use-store'
import { rowKey, type VisibleList } from '../store/visible-list'
import { FolderCard } from './FolderCard'
import { SessionCard } from './SessionCard'
import { SteadyList } from './SteadyList'
import { TeamLink, WaitingSlip } from './TeamLink'
import { DoneAssignments, TeamMemos } from './TeamLists'
import { memberLine, toTeamTree } from './team-tree'
import { useGrouping } from './use-grouping'
import { useKeptFocus } from './use-kept-focus'

interface SessionGridProps {
  list: VisibleList
  grid: RefObject<HTMLDivElement | null>
  /** Figures lie over its lower end. */
  docked: boolean
}

/** The cards, two in a row; of an open team, the tree of what its manager has handed out. */
export function SessionGrid({ list, grid, docked }: SessionGridProps) {
  const { rows, openFolder, repo } = list
  const { open } = useNavigation()
  const dispatch = useDispatch()
  const [named, setNamed] = useState<[string, string] | null>(null)
  const { grouping, error } = useGrouping(setNamed)
  const cardRun = useCardRun()
  const onOpenFolder = useCallback(
    (key: string) => dispatch({ type: 'openFolder', key }),
    [dispatch],
  )
  const team = useTeam(list)
  const showRepo = openFolder !== null || repo === ''
  const order = rows.map(rowKey)
  useHeldOrder(grid, order)
  useKeptFocus(grid, openFolder?.key ?? null)

  return (
    <>
      {/* Over what scrolls: whoever pressed something far down has to see why nothing came of it. */}
      {cardRun.error && (
        <p className="failure" role="alert" data-pending="error">
          {t.overview.pendingReadFailed} {cardRun.error}
        </p>
      )}
      {/* Of sessions that stand outside of all groups. */}
      {error && !openFolder && (
        <p className="failure" role="alert" data-group-error="">
          {error}
        </p>
      )}
      <main
        className={docked ? 'overview-body docked' : 'overview-body'}
        data-repo-path={team?.manager.repoPath}
      >
        <SteadyList grid={grid} list={`${openFolder?.key} ${repo}`} order={order.join()}>
          <div className={team ? 'grid team' : 'grid'} ref={grid}>
            {rows.map((row, index) =>
              row.kind === 'folder' ? (
                <FolderCard
                  key={row.folder.key}
                  folder={row.folder}
                  onOpen={onOpenFolder}
                  grouping={grouping}
                  showRepo={repo === ''}
                />
              ) : (
                <SessionCard
                  key={row.card.sessionId}
                  card={row.card}
                  grouping={grouping}
                  onRunPending={cardRun.ask}
                  showRepo={showRepo}
                  canLeave={openFolder !== null && !row.card.teamRole}
                  lead={team !== null && index === 0}
                  teamLine={team?.lines.get(row.card.sessionId)}
                />
              ),
            )}
            {team?.tree.waiting.map(row => (
              <WaitingSlip key={row.id} row={row} />
            ))}
            {team &&
              Array.from({ length: team.branches }, (_, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a branch is known by its place
                <TeamLink key={index} index={index} count={team.branches} />
              ))}
          </div>
        </SteadyList>
        {team && <TeamMemos memos={team.manager.memos ?? []} />}
        {team && <DoneAssignments rows={team.tree.done} onOpen={open} />}
      </main>
      {cardRun.dialog}
      {named && (
        <GroupNameModal
          title={t.overview.groupNameCreate}
          submitLabel={t.overview.groupCreate}
          initialName=""
          onSubmit={name => window.quorl.createGroup(name, named)}
          onClose={() => setNamed(null)}
        />
      )}
    </>
  )
}

function useTeam({ rows, openFolder }: VisibleList) {
  return useMemo(() => {
    const manager = openFolder?.team ? cardIn(rows[0]) : null
    if (manager?.teamRole !== 'manager') return null
    const members = rows.slice(1).flatMap(row => cardIn(row) ?? [])
    const tree = toTeamTree(
      manager.teamLedger ?? [],
      members.filter(card => !card.removing).map(card => card.sessionId),
    )
    const lines = new Map<string, string>()
    for (const card of members) {
      const row = tree.current.get(card.sessionId)
      const line = row && memberLine(row, card)
      if (line) lines.set(card.sessionId, line)
    }
    return { manager, tree, lines, branches: members.length + tree.waiting.length }
  }, [rows, openFolder])
}

function cardIn(row: OverviewRow | undefined) {
  return row?.kind === 'card' ? row.card : null
}
