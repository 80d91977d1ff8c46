import { asRecord } from '../../shared/read'
import { emptySheet, type MemoSheet, usableSheet } from '../../shared/team/memo-sheet'
import { JsonFile } from './json-file'

/** `memos.json`: what each session has promised, and what it was asked for. */
export class MemoStore {
  private readonly file: JsonFile
  private readonly sheets = new Map<string, MemoSheet>()

  constructor(path: string) {
    this.file = new JsonFile(path)
  }

  async load(): Promise<void> {
    const { value } = await this.file.load()
    for (const [id, stored] of Object.entries(asRecord(asRecord(value).sheets))) {
      const sheet = usableSheet(stored)
      if (sheet) this.sheets.set(id, sheet)
    }
  }

  get(sessionId: string): MemoSheet {
    return this.sheets.get(sessionId) ?? emptySheet()
  }

  /** Counts at once. `write` keeps it. */
  set(sessionId: string, sheet: MemoSheet): void {
    this.sheets.set(sessionId, sheet)
  }

  async remove(sessionId: string): Promise<void> {
    if (this.sheets.delete(sessionId)) await this.write()
  }

  async dropOrphans(sessionIds: ReadonlySet<string>): Promise<void> {
    const gone = [...this.sheets.keys()].filter(id => !sessionIds.has(id))
    for (const id of gone) this.sheets.delete(id)
    if (gone.length > 0) await this.write()
  }

  write(): Promise<void> {
    return this.file.write({ sheets: Object.fromEntries(this.sheets) })
  }
}
