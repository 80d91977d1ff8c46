import { readTrashEntry, type TrashEntry } from '../../shared/trash'
import { JsonFile, listUnder } from './json-file'

/** `trash.json`: the removed sessions, in the order in which they went. */
export class TrashStore {
  private readonly file: JsonFile
  private entries: TrashEntry[] = []
  /** Rows that lack something. They stay in the file, where somebody may mend them. */
  private unread: unknown[] = []
  private intact = true

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  /** False when the file, or a row of it, was found unreadable in this run. */
  get loadedIntact(): boolean {
    return this.intact && this.unread.length === 0
  }

  async load(): Promise<void> {
    const { value, intact } = await this.file.load()
    this.intact = intact
    const rows = listUnder(value, 'entries')
    this.entries = rows.flatMap(row => readTrashEntry(row) ?? [])
    this.unread = rows.filter(row => readTrashEntry(row) === null)
  }

  all(): TrashEntry[] {
    return [...this.entries]
  }

  get(sessionId: string): TrashEntry | undefined {
    return this.entries.find(({ record }) => record.id === sessionId)
  }

  /** Memory keeps the entry when the write fails: its worktree is already gone. */
  async add(entry: TrashEntry): Promise<void> {
    this.entries = [...this.without(entry.record.id), entry]
    await this.write()
  }

  async remove(sessionId: string): Promise<void> {
    const rest = this.without(sessionId)
    if (rest.length === this.entries.length) return
    this.entries = rest
    await this.write()
  }

  async moveRepo(from: string, to: string): Promise<void> {
    const moved = this.entries.filter(({ record }) => record.repoPath === from)
    for (const { record } of moved) record.repoPath = to
    if (moved.length > 0) await this.write()
  }

  private without(sessionId: string): TrashEntry[] {
    return this.entries.filter(({ record }) => record.id !== sessionId)
  }

  private write(): Promise<void> {
    return this.file.write({ entries: [...this.entries, ...this.unread] })
  }
}
