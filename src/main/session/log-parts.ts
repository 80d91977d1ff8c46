import { open } from 'node:fs/promises'
import { setImmediate as letOthersGo } from 'node:timers/promises'
import type { RecordedEvent } from '../../shared/session/events'
import { isMissing } from '../stores/json-file'
import { readPart } from './log-end'
import { endOfLines, parseLines } from './log-lines'

/** Parsed within a millisecond or two. */
const PART_BYTES = 64 * 1024

/**
 * Hands the events of a log over from the first one on, part by part, until `visit` answers false.
 * Others get their turn in between, however long the log is.
 */
export async function readLogParts(
  path: string,
  visit: (part: RecordedEvent[]) => boolean,
): Promise<void> {
  const file = await open(path).catch(error => {
    if (isMissing(error)) return null
    throw error
  })
  if (!file) return
  try {
    const { size } = await file.stat()
    const read = (from: number) => readPart(file, from, Math.min(PART_BYTES, size - from))
    let seq = 0
    /** The beginning of a line that ends in a later part. */
    let begun: Buffer[] = []
    for (let from = 0; from < size; from += PART_BYTES) {
      const part = await read(from)
      const cut = from + PART_BYTES < size ? endOfLines(part) : part.length
      if (cut === 0) {
        begun.push(part)
        continue
      }
      const events = parseLines(Buffer.concat([...begun, part.subarray(0, cut)]))
      begun = [part.subarray(cut)]
      const first = seq
      seq += events.length
      if (!visit(events.map((event, index) => ({ seq: first + index, event })))) return
      await letOthersGo()
    }
  } finally {
    await file.close()
  }
}
