import { randomUUID } from 'node:crypto'
import { t } from '../../shared/i18n'
import { asName, asRecord, asText } from '../../shared/read'
import { messageOf } from '../../shared/result'
import { toasts } from '../shell/toast-bus'
import { Held } from './held'
import { JsonFile, listUnder } from './json-file'

interface Group {
  name: string
  managerId: string | null
}

type GroupChange = 'ok' | 'missing' | 'failed'

/** `groups.json`: what groups are called and who manages a team. Who is in them, sessions know. */
export class GroupStore {
  private readonly file: JsonFile
  private readonly groups = new Held<ReadonlyMap<string, Group>>(new Map())

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    const rows = listUnder(value, 'groups').flatMap(row => {
      const stored = asRecord(row)
      const id = asName(stored.id)
      const name = asText(stored.name).trim()
      return id && name ? [[id, { name, managerId: asName(stored.managerId) }] as const] : []
    })
    this.groups.set(new Map(rows))
  }

  nameOf(id: string | null): string | null {
    return this.groups.value.get(id ?? '')?.name ?? null
  }

  managerOf(id: string | null): string | null {
    return this.groups.value.get(id ?? '')?.managerId ?? null
  }

  has(id: string): boolean {
    return this.groups.value.has(id)
  }

  ids(): string[] {
    return [...this.groups.value.keys()]
  }

  async create(name: string, managerId: string | null = null): Promise<string> {
    const id = randomUUID()
    await this.put(id, { name: name.trim(), managerId })
    return id
  }

  /** For a group that comes back from the trash: the same id and name, without a manager. */
  async revive(id: string, name: string): Promise<void> {
    if (!this.has(id)) await this.put(id, { name: name.trim(), managerId: null })
  }

  async rename(id: string, name: string): Promise<GroupChange> {
    const group = this.groups.value.get(id)
    if (!group || name.trim() === '') return 'missing'
    const failed = t.session.group.nameSaveFailedReason
    return this.change(id, { ...group, name: name.trim() }, failed)
  }

  async setManager(id: string, managerId: string | null): Promise<GroupChange> {
    const group = this.groups.value.get(id)
    if (!group) return 'missing'
    if (group.managerId === managerId) return 'ok'
    return this.change(id, { ...group, managerId }, t.session.team.managerSaveFailed)
  }

  async remove(id: string): Promise<void> {
    if (this.has(id)) await this.drop([id])
  }

  /** Drops the groups that nobody is in any more. */
  async retain(alive: ReadonlySet<string>): Promise<void> {
    const orphans = this.ids().filter(id => !alive.has(id))
    if (orphans.length > 0) await this.drop(orphans)
  }

  /** They are gone, also when that can't be written now. */
  private drop(ids: string[]): Promise<void> {
    this.groups.set(new Map([...this.groups.value].filter(([id]) => !ids.includes(id))))
    return this.write()
  }

  private put(id: string, group: Group): Promise<void> {
    return this.groups.change(new Map(this.groups.value).set(id, group), () => this.write())
  }

  private async change(
    id: string,
    next: Group,
    failed: (reason: string) => string,
  ): Promise<GroupChange> {
    try {
      await this.put(id, next)
      return 'ok'
    } catch (error) {
      toasts.show(failed(messageOf(error)), error)
      return 'failed'
    }
  }

  private write(): Promise<void> {
    const groups = [...this.groups.value].map(([id, { name, managerId }]) => ({
      id,
      name,
      ...(managerId && { managerId }),
    }))
    return this.file.write({ groups })
  }
}
