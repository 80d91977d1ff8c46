import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { imageMime } from '../../shared/attachments'
import { t } from '../../shared/i18n'
import { defaultSessionName } from '../../shared/repos'
import { messageOf } from '../../shared/result'
import { toasts } from '../shell/toast-bus'

/**
 * Pasted images have no file, and only paths reach `claude`. Their copies lie beside the session's
 * event log and go with it.
 */
export class AttachmentStore {
  private written = 0

  constructor(private readonly sessionsDir: string) {}

  /** Answers the copy's path, or null when there is none. */
  async writeCopy(sessionId: string, bytes: Uint8Array): Promise<string | null> {
    // The id comes from the page and becomes part of a path.
    if (!/^[A-Za-z0-9_-]+$/.test(sessionId)) return null
    this.written += 1
    const folder = join(this.sessionsDir, sessionId, 'attachments')
    const path = join(folder, `${defaultSessionName(new Date())}-${this.written}.png`)
    try {
      await mkdir(folder, { recursive: true, mode: 0o700 })
      await writeFile(path, bytes)
      return path
    } catch (error) {
      toasts.show(t.session.attachmentFailed(messageOf(error)), error)
      return null
    }
  }
}

/** An image for the page, which can read no other file through this. */
export async function readImageDataUrl(path: string): Promise<string | null> {
  const mime = imageMime(path)
  if (mime === null || !isAbsolute(path)) return null
  try {
    return `data:${mime};base64,${await readFile(path, 'base64')}`
  } catch {
    return null
  }
}
