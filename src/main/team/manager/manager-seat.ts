import { t } from '../../../shared/i18n'
import type { GroupBook } from '../../groups/group-book'
import type { SessionRegistry } from '../../session/registry'
import { headingOf, type SessionRuntime } from '../../session/runtime'
import type { TeamMates } from '../mates'

interface SeatDeps {
  mates: TeamMates
  sessions(): Pick<SessionRegistry, 'get' | 'publish' | 'refresh' | 'save'>
  groups(): Pick<GroupBook<SessionRuntime>, 'leaveGroup' | 'setManager'>
  /** What was on its way to the one who led goes to the one who leads now. */
  moved(from: SessionRuntime, to: SessionRuntime): void
}

/** Hands a team over from one manager to the next. */
export class ManagerSeat {
  /** What the new managers were called before. */
  private readonly titles = new Map<string, string | null>()

  constructor(private readonly deps: SeatDeps) {}

  async transfer(parentId: string, childId: string): Promise<boolean> {
    const { mates } = this.deps
    const registry = this.deps.sessions()
    const groups = this.deps.groups()
    const parent = registry.get(parentId)
    const child = registry.get(childId)
    const groupId = parent?.record.groupId ?? null
    if (!parent || !child || groupId === null || !mates.isManager(parent)) return false
    const { title } = child.record
    await this.seat(child, groupId, headingOf(parent))
    if (!(await groups.setManager(groupId, childId))) {
      await this.seat(child, null, title)
      return false
    }
    this.titles.set(childId, title)
    this.deps.moved(parent, child)
    await groups.leaveGroup(parentId, { team: true })
    parent.recordEvent({ kind: 'notice', text: t.session.team.managerHandedOff })
    registry.refresh(parent)
    return true
  }

  /** The new manager didn't start. */
  async revert(parentId: string, childId: string): Promise<void> {
    const { mates } = this.deps
    const registry = this.deps.sessions()
    const groups = this.deps.groups()
    const parent = registry.get(parentId)
    const child = registry.get(childId)
    const groupId = child?.record.groupId ?? null
    if (!parent || parent.disposed || !child || groupId === null || !mates.isManager(child)) return
    const { title } = parent.record
    await this.seat(parent, groupId, title)
    if (!(await groups.setManager(groupId, parentId))) {
      await this.seat(parent, null, title)
      return
    }
    this.deps.moved(child, parent)
    await groups.leaveGroup(childId, { team: true })
    await this.seat(child, null, this.titles.get(childId) ?? null)
    this.titles.delete(childId)
  }

  private async seat(
    { record, card }: SessionRuntime,
    groupId: string | null,
    title: string | null,
  ): Promise<void> {
    record.groupId = groupId
    record.title = card.title = title
    const sessions = this.deps.sessions()
    await sessions.save(record)
    sessions.publish()
  }
}
