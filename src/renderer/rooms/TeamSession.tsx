import { useMemo, useState } from 'react'
import { t } from '../../shared/i18n'
import { repoName } from '../../shared/repos'
import { managerLine, type RoomTeam, teamOf } from '../../shared/rooms/team-room'
import { GroupNameModal } from '../groups/GroupNameModal'
import { useGroupTrash } from '../groups/use-group-trash'
import { SessionInside } from '../inside/SessionInside'
import { useStore } from '../store/use-store'
import { TeamMembers } from './TeamMembers'

/** An open session of a team: its members stay in sight above it. */
export function TeamSession() {
  const cards = useStore(state => state.cards)
  const shownId = useStore(state => state.focusedId)
  const team = useMemo(() => teamOf(cards ?? [], shownId), [cards, shownId])
  return team ? <InTeam key={team.groupId} team={team} shownId={shownId} /> : <SessionInside />
}

function InTeam({ team, shownId }: { team: RoomTeam; shownId: string | null }) {
  const { groupId, name, cards, manager, repo } = team
  const [renaming, setRenaming] = useState(false)
  const trash = useGroupTrash({ groupId, name, cards, team: true })
  const leads = manager !== null && manager.sessionId === shownId
  const leaving = cards.every(card => card.removing)
  return (
    <>
      <SessionInside
        band={<TeamMembers team={team} shownId={shownId} />}
        repoHead={leads ? repoName(repo) : null}
        noBack={leads}
        doing={leads ? managerLine(team) : null}
        moreActions={[
          {
            label: t.nextTeam.rename,
            data: { 'data-group': 'rename' },
            onSelect: () => setRenaming(true),
          },
        ]}
        more={
          leaving
            ? []
            : [{ label: t.nextTeam.trash, data: { 'data-group': 'trash' }, onSelect: trash.open }]
        }
      />
      {renaming && (
        <GroupNameModal
          title={t.nextTeam.renameTitle}
          submitLabel={t.overview.groupRename}
          initialName={cards[0]?.groupName ?? ''}
          onSubmit={to => window.quorl.renameGroup(groupId, to)}
          onClose={() => setRenaming(false)}
        />
      )}
      {trash.dialog}
    </>
  )
}
