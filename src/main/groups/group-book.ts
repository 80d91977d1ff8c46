import { t } from '../../shared/i18n'
import { type ActionResult, messageOf, type Refusal, refuse } from '../../shared/result'
import type { SessionRecord } from '../../shared/session/record'
import { toasts } from '../shell/toast-bus'
import type { GroupStore } from '../stores/group-store'

/** What the book needs of the live sessions. */
interface GroupSessions<Runtime> {
  get(id: string): Runtime | undefined
  all(): Runtime[]
  save(record: SessionRecord): Promise<void>
  publish(): void
}

/**
 * Every rule of groups and teams. Who is in a group stands only in the sessions' own records; the
 * store knows its name and, for a team, its manager.
 */
export class GroupBook<Runtime extends { record: SessionRecord }> {
  constructor(
    private readonly sessions: GroupSessions<Runtime>,
    private readonly store: GroupStore,
  ) {}

  /**
   * At start, once every session is registered: lets go of groups that are gone, and of managers
   * and groups that no session stands behind. The latter only when the session ledger was read
   * whole: after a damaged one every group would look empty.
   */
  async repair(sessionsIntact: boolean): Promise<void> {
    for (const { record } of this.sessions.all()) {
      if (record.groupId === null || this.store.has(record.groupId)) continue
      record.groupId = null
      await this.sessions.save(record)
    }
    if (!sessionsIntact) return
    for (const id of this.store.ids()) {
      const manager = this.store.managerOf(id)
      if (manager !== null && this.sessions.get(manager)?.record.groupId !== id) {
        await this.store.setManager(id, null)
      }
    }
    const alive = this.sessions.all().flatMap(({ record }) => record.groupId ?? [])
    await this.store.retain(new Set(alive)).catch(warn)
  }

  membersOf(groupId: string): Runtime[] {
    return this.sessions.all().filter(({ record }) => record.groupId === groupId)
  }

  has(groupId: string): boolean {
    return this.store.has(groupId)
  }

  nameOf(groupId: string | null): string | null {
    return this.store.nameOf(groupId)
  }

  managerOf(groupId: string | null): string | null {
    return this.store.managerOf(groupId)
  }

  /** True when the group exists afterwards. */
  async revive(groupId: string, name: string): Promise<boolean> {
    try {
      await this.store.revive(groupId, name)
      return true
    } catch (error) {
      toasts.show(t.session.group.saveFailed(messageOf(error)), error)
      return false
    }
  }

  /** A group whose manager is set once its session exists. */
  async createTeam(name: string): Promise<{ ok: true; groupId: string } | Refusal> {
    try {
      return { ok: true, groupId: await this.store.create(name) }
    } catch (error) {
      toasts.show(t.session.group.saveFailed(messageOf(error)), error)
      return refuse(t.session.group.saveFailedShort)
    }
  }

  async setManager(groupId: string, managerId: string | null): Promise<boolean> {
    if ((await this.store.setManager(groupId, managerId)) !== 'ok') return false
    this.sessions.publish()
    return true
  }

  /** The one decision for both ways into a group: a dropped card and a new session. */
  joinRejection(
    groupId: string,
    repoPath: string,
    { asMember = false }: { asMember?: boolean } = {},
  ): string | null {
    if (!this.has(groupId)) return t.session.group.notFound
    if (this.managerOf(groupId) !== null && !asMember) return t.session.team.closedToHumans
    const first = this.membersOf(groupId)[0]
    return first && first.record.repoPath !== repoPath ? t.session.group.otherRepo : null
  }

  async dropIfEmpty(groupId: string): Promise<void> {
    if (this.membersOf(groupId).length === 0) await this.store.remove(groupId).catch(warn)
  }

  async createGroup(name: string, sessionIds: string[]): Promise<ActionResult> {
    if (name.trim() === '') return refuse(t.session.group.nameRequired)
    const ids = [...new Set(sessionIds)]
    const rejection = this.groupingRejection(ids)
    if (rejection !== null) return refuse(rejection)
    const made = await this.createTeam(name)
    if (!made.ok) return made
    // A second press meanwhile may have put them into another group.
    const late = this.groupingRejection(ids)
    if (late !== null) {
      await this.dropIfEmpty(made.groupId)
      return refuse(late)
    }
    const records = ids.flatMap(id => this.sessions.get(id)?.record ?? [])
    for (const record of records) record.groupId = made.groupId
    this.sessions.publish()
    for (const record of records) await this.sessions.save(record)
    return { ok: true }
  }

  private groupingRejection(ids: string[]): string | null {
    if (ids.length < 2) return t.session.group.needTwo
    const records = ids.flatMap(id => this.sessions.get(id)?.record ?? [])
    if (records.length < ids.length) return t.session.notFound
    if (records.some(({ groupId }) => groupId !== null)) return t.session.group.alreadyGrouped
    const repos = new Set(records.map(({ repoPath }) => repoPath))
    return repos.size > 1 ? t.session.group.otherRepo : null
  }

  async joinGroup(sessionId: string, groupId: string): Promise<ActionResult> {
    const record = this.sessions.get(sessionId)?.record
    if (!record) return refuse(t.session.notFound)
    if (record.groupId !== null) return refuse(t.session.group.alreadyGrouped)
    const rejection = this.joinRejection(groupId, record.repoPath)
    if (rejection !== null) return refuse(rejection)
    record.groupId = groupId
    this.sessions.publish()
    await this.sessions.save(record)
    return { ok: true }
  }

  /** `team`: the application moves a member; from the window nobody leaves a team. */
  async leaveGroup(sessionId: string, { team = false }: { team?: boolean } = {}): Promise<void> {
    const record = this.sessions.get(sessionId)?.record
    const groupId = record?.groupId ?? null
    if (!record || groupId === null) return
    const manager = this.managerOf(groupId)
    if (manager !== null && !team) return
    record.groupId = null
    if (manager === sessionId) await this.store.setManager(groupId, null)
    this.sessions.publish()
    await this.sessions.save(record)
    await this.dropIfEmpty(groupId)
  }

  async renameGroup(groupId: string, name: string): Promise<ActionResult> {
    if (name.trim() === '') return refuse(t.session.group.nameRequired)
    const change = await this.store.rename(groupId, name)
    if (change === 'missing') return refuse(t.session.group.notFound)
    if (change === 'failed') return refuse(t.session.group.nameSaveFailed)
    // No session changed, so nothing else carries the name to the window.
    this.sessions.publish()
    return { ok: true }
  }
}

/** A group left behind is cleaned at the next start. */
function warn(error: unknown): void {
  console.warn('Could not drop an empty group', error)
}
