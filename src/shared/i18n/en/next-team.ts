import type { Dictionary } from '../ja'

export const nextTeam: Dictionary['nextTeam'] = {
  title: 'Teams',
  newTeam: 'Start a team',
  listLabel: 'Teams',
  empty: 'No teams yet. Start one and its manager will spin up members and hand out work',
  pick: 'Pick a team on the left',
  untitled: 'Untitled team',
  members: {
    label: 'Members',
    count: (n, moving) => `${n} ${n === 1 ? 'member' : 'members'} · ${moving} running`,
    ci: progress => (progress ? `CI ${progress.done}/${progress.total}` : 'CI'),
  },
  noMembers: 'No members yet. They show up here once the manager hands out work',
  head: {
    working: 'The manager is thinking',
    yours: 'The manager is waiting for your reply',
    waitingMembers: 'The manager is waiting on members',
  },
  rename: 'Rename team',
  renameTitle: 'Team name',
  trash: 'Move team to Trash',
}
