import { readLedgerEntry, type TeamLedgerEntry } from '../../shared/team/ledger-entry'
import { eventsWritten } from './events-written'
import { JsonFile, listUnder } from './json-file'

/** `team-ledger.json`: every assignment that the teams' managers gave. */
export class TeamLedgerStore {
  private readonly file: JsonFile
  private readonly entries = new Map<string, TeamLedgerEntry>()

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    for (const row of listUnder(value, 'entries')) {
      const entry = readLedgerEntry(row)
      if (entry) this.entries.set(entry.id, entry)
    }
  }

  all(): TeamLedgerEntry[] {
    return [...this.entries.values()]
  }

  async put(entry: TeamLedgerEntry): Promise<void> {
    this.entries.set(entry.id, entry)
    await this.write()
  }

  async remove(ids: string[]): Promise<void> {
    const gone = ids.filter(id => this.entries.delete(id))
    if (gone.length > 0) await this.write()
  }

  private write(): Promise<void> {
    return this.file.write({ entries: this.all() }, eventsWritten())
  }
}
