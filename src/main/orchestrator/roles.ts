import type { GroupBook } from '../groups/group-book'
import type { SessionRuntime } from '../session/runtime'

/** Who a session works for: a group with a manager is a team. */
export class TeamRoles {
  constructor(private readonly groups: GroupBook<SessionRuntime>) {}

  /** The manager is in its team too. */
  inTeam({ record }: SessionRuntime): boolean {
    return this.groups.managerOf(record.groupId) !== null
  }

  isManager({ record }: SessionRuntime): boolean {
    return this.groups.managerOf(record.groupId) === record.id
  }

  isMember(session: SessionRuntime): boolean {
    return this.inTeam(session) && !this.isManager(session)
  }

  /** Members are talked to by their manager. */
  isHumanFacing(session: SessionRuntime): boolean {
    return !this.isMember(session)
  }
}
