import type { GroupBook } from '../groups/group-book'
import type { SessionRegistry } from '../session/registry'
import type { SessionRuntime } from '../session/runtime'
import type { TeamMates } from './ports'

interface MatesDeps {
  registry: Pick<SessionRegistry, 'get'>
  groups: Pick<GroupBook<SessionRuntime>, 'managerOf' | 'membersOf'>
}

export function teamMates({ registry, groups }: MatesDeps): TeamMates {
  const leaderOf = (groupId: string | null) => {
    const id = groups.managerOf(groupId)
    const manager = id === null ? undefined : registry.get(id)
    return manager && !manager.disposed ? manager : null
  }
  return {
    leaderOf,
    isManager: ({ record }) => groups.managerOf(record.groupId) === record.id,
    managerOf({ record }) {
      const manager = leaderOf(record.groupId)
      return manager?.record.id === record.id ? null : manager
    },
    membersOf(groupId) {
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
