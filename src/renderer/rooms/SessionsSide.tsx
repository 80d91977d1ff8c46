import { useMemo } from 'react'
import { t } from '../../shared/i18n'
import { type RoomRepo, roomFilter, toRoomRepos } from '../../shared/rooms/session-room'
import { Mark } from '../icons/Mark'
import { RepoName } from '../repo-name/RepoName'
import { useDispatch, useStore } from '../store/use-store'
import { RepoGlyph } from './RepoGlyph'
import { SideItem } from './SideItem'

const NO_REPOS: RoomRepo[] = []

/** The repositories of the sessions room, whatever it is filtered by, and the one that is in force. */
export function useRoomRepos(): { repos: RoomRepo[]; filter: string | null } {
  const cards = useStore(state => state.cards)
  const repo = useStore(state => state.repo)
  return useMemo(() => {
    const repos = cards ? toRoomRepos(cards) : NO_REPOS
    return { repos, filter: roomFilter(repos, repo) }
  }, [cards, repo])
}

/** The left column of the sessions room: which repository it shows. */
export function SessionsSide() {
  const { repos, filter } = useRoomRepos()
  const dispatch = useDispatch()
  if (repos.length === 0) return <div className="side-list" />
  const select = (repo: string) => dispatch({ type: 'selectRepo', repo })
  const total = repos.reduce((sum, { count }) => sum + count, 0)
  return (
    <fieldset className="side-list" aria-label={t.nextSessions.filter.label}>
      <SideItem
        row="repo"
        label={t.nextSessions.filter.all}
        on={filter === null}
        onClick={() => select('')}
      >
        <span className="side-count">{total}</span>
      </SideItem>
      {repos.map(({ repo, count, yourTurn }) => (
        <SideItem
          key={repo}
          row="repo"
          glyph={<RepoGlyph repo={repo} />}
          label={<RepoName repo={repo} />}
          on={repo === filter}
          onClick={() => select(repo)}
        >
          {yourTurn && <Mark kind="you" call={yourTurn} />}
          <span className="side-count">{count}</span>
        </SideItem>
      ))}
    </fieldset>
  )
}
