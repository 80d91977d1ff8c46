import { normalizeRecord, type SessionRecord } from '../../shared/session/record'
import { InOneGo } from './in-one-go'
import { JsonFile, listUnder } from './json-file'

type Edit = (rows: SessionRecord[]) => SessionRecord[]

/**
 * `sessions.json`. The live records belong to the registry; this reads the file again before each
 * write, so that rows and fields edited by hand survive.
 */
export class SessionStore {
  private readonly file: JsonFile
  private readonly edits: InOneGo<Edit>
  private intact = true
  /** A damaged file was set aside in the middle of the run, and nothing written since. */
  private rescued = false

  constructor(path: string) {
    this.file = new JsonFile(path)
    this.edits = new InOneGo(this.file, edits => this.change(edits))
  }

  /** False once a read found the file unreadable, and as long as its copy is there. */
  get loadedIntact(): boolean {
    return this.intact
  }

  async load(): Promise<SessionRecord[]> {
    // Whoever asked for the sessions tells it, with what follows from it.
    const { value, intact } = await this.file.load({ tell: false })
    // Sessions saved since then don't bring back those in the copy.
    if (!intact || (await this.file.hasCopy())) this.intact = false
    return rowsOf(value)
  }

  /** Replaces the record in its place, or appends it. */
  upsert(record: SessionRecord): Promise<void> {
    return this.edits.add(rows => {
      const at = rows.findIndex(({ id }) => id === record.id)
      return at < 0 ? [...rows, record] : rows.with(at, record)
    })
  }

  remove(id: string): Promise<void> {
    return this.edits.add(rows => rows.filter(row => row.id !== id))
  }

  private async change(edits: Edit[]): Promise<void> {
    const sessions = edits.reduce((rows, edit) => edit(rows), await this.current())
    await this.file.replace(JSON.stringify({ sessions }, null, 2))
    this.rescued = false
  }

  private async current(): Promise<SessionRecord[]> {
    const found = await this.file.read()
    if (found.kind === 'read') return rowsOf(found.value)
    // It may pass; a write now would drop every other session.
    if (found.kind === 'failed') throw found.error
    if (found.kind === 'damaged') {
      this.intact = false
      this.rescued = true
      await this.file.setAside(found)
    }
    return rowsOf(this.rescued ? this.file.lastGood() : null)
  }
}

function rowsOf(value: unknown): SessionRecord[] {
  return listUnder(value, 'sessions').map(normalizeRecord)
}
