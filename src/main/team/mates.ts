import type { GroupBook } from '../groups/group-book'
import type { SessionRegistry } from '../session/registry'
import type { SessionRuntime } from '../session/runtime'
import type { TeamMates } from './ports'

interface MatesDeps {
  registry: Pick<SessionRegistry, 'get'>
  groups: Pick<GroupBook<SessionRuntime>, 'managerOf' | 'membersOf'>
}

/** The hub's groups are built after the books of teams, so they are asked for at each call. */
export function teamMates(deps: () => MatesDeps): TeamMates {
  const leaderOf = (groupId: string | null) => {
    const id = deps().groups.managerOf(groupId)
    const manager = id === null ? undefined : deps().registry.get(id)
    return manager && !manager.disposed ? manager : null
  }
  return {
    leaderOf,
    isManager: ({ record }) => deps().groups.managerOf(record.groupId) === record.id,
    managerOf({ record }) {
      const manager = leaderOf(record.groupId)
      return manager?.record.id === record.id ? null : manager
    },
    membersOf(groupId) {
      const { groups } = deps()
      const managerId = groups.managerOf(groupId)
      if (managerId === null) return []
      return groups
        .membersOf(groupId)
        .filter(({ disposed, record }) => !disposed && record.id !== managerId)
    },
  }
}

/** Its first start is under way, and its first assignment comes after it. */
export function isComingUp({ starting, record }: SessionRuntime): boolean {
  return starting && !record.claudeSessionId
}
