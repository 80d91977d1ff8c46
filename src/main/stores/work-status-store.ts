import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { asNumber, asRecord } from '../../shared/read'
import { type AiRow, readKeptRows } from '../../shared/team/work-status'
import { JsonFile } from './json-file'

/** What was last read from a manager's conversation, and when. */
interface KeptStatus {
  at: number | null
  rows: AiRow[]
}

/** One small file a manager, in a folder of their own. They can be read again from the conversation. */
export class WorkStatusStore {
  private readonly files = new Map<string, JsonFile>()

  constructor(private readonly folder: string) {}

  async load(sessionId: string): Promise<KeptStatus> {
    const { value } = await this.fileOf(sessionId).load({ tell: false })
    const { at, rows } = asRecord(value)
    return { at: asNumber(at), rows: readKeptRows(rows) }
  }

  async save(sessionId: string, status: KeptStatus): Promise<void> {
    await this.fileOf(sessionId).write(status)
  }

  async remove(sessionId: string): Promise<void> {
    // A save that is under way would bring it back.
    await this.fileOf(sessionId).queue(() => rm(this.pathOf(sessionId), { force: true }))
    this.files.delete(sessionId)
  }

  private fileOf(sessionId: string): JsonFile {
    const file = this.files.get(sessionId) ?? new JsonFile(this.pathOf(sessionId))
    this.files.set(sessionId, file)
    return file
  }

  private pathOf(sessionId: string): string {
    return join(this.folder, `${sessionId}.json`)
  }
}
