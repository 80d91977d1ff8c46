import { type MemberRunRecord, readRun } from '../../shared/team/member-run'
import { eventsWritten } from './events-written'
import { JsonFile, listUnder, writtenSoFar } from './json-file'

/** `member-runs.json`: where each team member's assignment stands. */
export class MemberRunStore {
  private readonly file: JsonFile
  private readonly runs = new Map<string, MemberRunRecord>()

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    for (const row of listUnder(value, 'runs')) {
      const run = readRun(row)
      if (run) this.runs.set(run.memberId, run)
    }
  }

  all(): MemberRunRecord[] {
    return [...this.runs.values()]
  }

  async put(run: MemberRunRecord): Promise<void> {
    this.runs.set(run.memberId, run)
    await this.write(eventsWritten())
  }

  /** Last of all: until the disk knows how it ended, the next start goes on with it. */
  async remove(memberId: string): Promise<void> {
    if (this.runs.delete(memberId)) await this.write(Promise.all([eventsWritten(), writtenSoFar()]))
  }

  /** The running assignment goes on from memory; at worst a restart misses its latest phase. */
  private async write(first: Promise<unknown>): Promise<void> {
    try {
      await this.file.write({ runs: this.all() }, first)
    } catch (error) {
      console.warn('Could not write member-runs.json, the state in memory counts', error)
    }
  }
}
