import { randomUUID } from 'node:crypto'
import { t } from '../../shared/i18n'
import { asName, asRecord, asText } from '../../shared/read'
import { messageOf } from '../../shared/result'
import { toasts } from '../shell/toast-bus'
import { JsonFile, listUnder } from './json-file'

interface Group {
  name: string
  managerId: string | null
}

export type GroupChange = 'ok' | 'missing' | 'failed'

/** `groups.json`: what groups are called and who manages a team. Who is in them, sessions know. */
export class GroupStore {
  private readonly file: JsonFile
  private readonly groups = new Map<string, Group>()

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    for (const row of listUnder(value, 'groups')) {
      const stored = asRecord(row)
      const id = asName(stored.id)
      const name = asText(stored.name).trim()
      if (id && name) this.groups.set(id, { name, managerId: asName(stored.managerId) })
    }
  }

  nameOf(id: string | null): string | null {
    return this.groups.get(id ?? '')?.name ?? null
  }

  managerOf(id: string | null): string | null {
    return this.groups.get(id ?? '')?.managerId ?? null
  }

  has(id: string): boolean {
    return this.groups.has(id)
  }

  ids(): string[] {
    return [...this.groups.keys()]
  }

  async create(name: string, managerId: string | null = null): Promise<string> {
    const id = randomUUID()
    await this.add(id, { name: name.trim(), managerId })
    return id
  }

  /** For a group that comes back from the trash: the same id and name, without a manager. */
  async revive(id: string, name: string): Promise<void> {
    if (!this.has(id)) await this.add(id, { name: name.trim(), managerId: null })
  }

  async rename(id: string, name: string): Promise<GroupChange> {
    const group = this.groups.get(id)
    if (!group || name.trim() === '') return 'missing'
    const failed = t.session.group.nameSaveFailedReason
    return this.change(id, { ...group, name: name.trim() }, failed)
  }

  async setManager(id: string, managerId: string | null): Promise<GroupChange> {
    const group = this.groups.get(id)
    if (!group) return 'missing'
    if (group.managerId === managerId) return 'ok'
    return this.change(id, { ...group, managerId }, t.session.team.managerSaveFailed)
  }

  async remove(id: string): Promise<void> {
    if (this.groups.delete(id)) await this.write()
  }

  /** Drops the groups that nobody is in any more. */
  async retain(alive: ReadonlySet<string>): Promise<void> {
    const orphans = this.ids().filter(id => !alive.has(id))
    for (const id of orphans) this.groups.delete(id)
    if (orphans.length > 0) await this.write()
  }

  private async add(id: string, group: Group): Promise<void> {
    this.groups.set(id, group)
    try {
      await this.write()
    } catch (error) {
      if (this.groups.get(id) === group) this.groups.delete(id)
      throw error
    }
  }

  private async change(
    id: string,
    next: Group,
    failed: (reason: string) => string,
  ): Promise<GroupChange> {
    const previous = this.groups.get(id)
    this.groups.set(id, next)
    try {
      await this.write()
      return 'ok'
    } catch (error) {
      // A later change of the same group stands.
      if (previous && this.groups.get(id) === next) this.groups.set(id, previous)
      toasts.show(failed(messageOf(error)), error)
      return 'failed'
    }
  }

  private write(): Promise<void> {
    const groups = [...this.groups].map(([id, { name, managerId }]) => ({
      id,
      name,
      ...(managerId && { managerId }),
    }))
    return this.file.write({ groups })
  }
}
