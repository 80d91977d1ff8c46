import type { GroupBook } from '../groups/group-book'
import type { SessionRegistry } from '../session/registry'
import type { SessionRuntime } from '../session/runtime'

/** Who is in the team, without sessions that are on their way out. */
export interface TeamMates {
  isManager(session: SessionRuntime): boolean
  /** Null for the manager itself, and outside a team. */
  managerOf(session: SessionRuntime): SessionRuntime | null
  /** Without the manager. */
  membersOf(groupId: string): SessionRuntime[]
  leaderOf(groupId: string): SessionRuntime | null
}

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

/** Whether the session leads a team, or is led in one. */
export function isInTeam(mates: TeamMates, session: SessionRuntime): boolean {
  return mates.isManager(session) || mates.managerOf(session) !== null
}

/** Its first start is under way, and its first assignment comes after it. */
export function isComingUp({ starting, record }: SessionRuntime): boolean {
  return starting && !record.claudeSessionId
}
