import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { t } from '../../shared/i18n'
import { asName, asRecord } from '../../shared/read'
import { messageOf } from '../../shared/result'
import { readUnsent, type Unsent, unsentMessage } from '../../shared/session/unsent'
import { toasts } from '../shell/toast-bus'
import { JsonFile } from '../stores/json-file'
import type { SessionRegistry } from './registry'
import type { SessionRuntime } from './runtime'

interface Kept {
  /** Goes into the conversation, or to the held notes, with the words. */
  id: string
  unsent: Unsent
}

/** What the user is writing to each session. It lies beside the session's history, and goes with it. */
export class UnsentBook {
  private readonly files = new Map<string, JsonFile>()
  private readonly newest = new Map<string, Kept | null>()
  /** The id of what the file holds. */
  private readonly written = new Map<string, string | null>()
  private failing = false

  constructor(
    private readonly registry: SessionRegistry,
    private readonly pathOf: (sessionId: string) => string,
  ) {}

  async get(sessionId: string): Promise<Unsent | null> {
    const session = this.registry.get(sessionId)
    if (!session) return null
    if (!this.newest.has(sessionId)) {
      const file = this.fileOf(sessionId)
      const found = await file.queue(() => file.load())
      const kept = readKept(found.value)
      this.written.set(sessionId, kept?.id ?? null)
      // Not over what was written meanwhile.
      if (!this.newest.has(sessionId)) this.newest.set(sessionId, kept)
    }
    const kept = this.newest.get(sessionId)
    if (!kept) return null
    if (!session.hasTaken(kept.id)) return withLostAnswers(session, kept.unsent)
    // The application ended between the sending and the taking away. A held note that is withdrawn
    // would come back from here.
    const { handoff, written } = kept.unsent
    const left = withLostAnswers(session, { handoff, written })
    this.save(sessionId, left)
    return left
  }

  /** As it changes. `value` comes from the page. */
  save(sessionId: string, value: unknown): void {
    const session = this.registry.get(sessionId)
    if (!session || session.disposed) return
    const unsent = readUnsent(value)
    const before = this.newest.get(sessionId)
    const id = before && !session.hasTaken(before.id) ? before.id : randomUUID()
    const kept = unsent && { id, unsent }
    this.newest.set(sessionId, kept)
    void this.fileOf(sessionId)
      .queue(() => this.write(session, kept))
      .then(() => {
        this.failing = false
      })
      .catch(error => {
        if (!this.failing) toasts.show(t.session.unsentNotKept(messageOf(error)), error)
        this.failing = true
      })
  }

  /** The id of what is being written, if that is what these words were made of. */
  idOf(sessionId: string, words: string): string | undefined {
    const kept = this.newest.get(sessionId)
    return kept && unsentMessage(kept.unsent) === words ? kept.id : undefined
  }

  private async write(session: SessionRuntime, kept: Kept | null): Promise<void> {
    const { id } = session.record
    // Only the newest is worth writing.
    if (this.newest.get(id) !== kept) return
    const before = this.written.get(id) ?? null
    // What was sent leaves this file only once another one holds it.
    if (before !== null && before !== kept?.id) {
      await Promise.all([session.recorded(), this.registry.save(session.record)])
    }
    if (session.disposed) return
    const file = this.fileOf(id)
    if (kept) {
      mkdirSync(dirname(file.path), { recursive: true, mode: 0o700 })
      file.replaceAtOnce(JSON.stringify(kept))
    } else if (before !== null) await rm(file.path, { force: true })
    this.written.set(id, kept?.id ?? null)
  }

  private fileOf(sessionId: string): JsonFile {
    const known = this.files.get(sessionId)
    if (known) return known
    const file = new JsonFile(this.pathOf(sessionId), 0o600)
    this.files.set(sessionId, file)
    return file
  }
}

/** What was written on the card of a question stands in the box once nobody can answer it there. */
function withLostAnswers(session: SessionRuntime, unsent: Partial<Unsent>): Unsent | null {
  const { text = '', written = [] } = unsent
  const open = written.filter(each => session.hasPendingPermission(each.requestId))
  const lost = written.filter(each => !open.includes(each) && !session.hasTaken(each.requestId))
  const whole = [text, ...lost.map(each => each.text.trim())].filter(Boolean).join('\n\n')
  const shell = unsent.shell && whole === text
  return readUnsent({ ...unsent, text: whole, shell, written: open })
}

function readKept(value: unknown): Kept | null {
  const { id, unsent } = asRecord(value)
  const known = asName(id)
  const read = readUnsent(unsent)
  return known !== null && read ? { id: known, unsent: read } : null
}
