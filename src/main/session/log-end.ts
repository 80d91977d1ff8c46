import { type FileHandle, open } from 'node:fs/promises'
import type { SessionEvent } from '../../shared/session/events'
import { isMissing } from '../stores/json-file'
import { parseLines } from './log-lines'

/** Parsing a longer part would hold the application up. */
const PART_BYTES = 512 * 1024

/**
 * The newest events of a log in their order, as many as it takes for them to be enough. `size`: where
 * the log ended when its events were counted.
 */
export async function readLogEnd(
  path: string,
  isEnough: (events: SessionEvent[]) => boolean,
  size?: number,
): Promise<SessionEvent[]> {
  let file: FileHandle
  try {
    file = await open(path)
  } catch (error) {
    if (isMissing(error)) return []
    throw error
  }
  try {
    let events: SessionEvent[] = []
    /** Lines whose beginning stands before it. */
    let rest: Buffer[] = []
    let from = size ?? (await file.stat()).size
    while (from > 0 && !isEnough(events)) {
      const length = Math.min(PART_BYTES, from)
      from -= length
      const part = await readPart(file, from, length)
      const start = from === 0 ? 0 : part.indexOf('\n') + 1
      if (from > 0 && start === 0) {
        rest.unshift(part)
        continue
      }
      events = [...parseLines(Buffer.concat([part.subarray(start), ...rest])), ...events]
      rest = [part.subarray(0, start)]
    }
    return events
  } finally {
    await file.close()
  }
}

export async function readPart(file: FileHandle, from: number, length: number): Promise<Buffer> {
  const bytes = Buffer.allocUnsafe(length)
  for (let done = 0; done < length; ) {
    const { bytesRead } = await file.read(bytes, done, length - done, from + done)
    if (bytesRead === 0) throw new Error('the log became shorter while it was read')
    done += bytesRead
  }
  return bytes
}
