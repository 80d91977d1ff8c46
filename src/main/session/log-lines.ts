import type { SessionEvent } from '../../shared/session/events'

const LINE_FEED = 0x0a

/** A log with many pictures becomes longer than the longest text there can be (512 MB). */
const PART_BYTES = 64 * 1024 * 1024

/**
 * The events of a log's text. An event's number is its place in this list, so everyone who reads a
 * log must leave out the same lines: those that hold no JSON object.
 */
export function parseLines(bytes: Buffer): SessionEvent[] {
  const events: SessionEvent[] = []
  for (let start = 0; start < bytes.length; ) {
    const feed = bytes.indexOf(LINE_FEED, start + PART_BYTES)
    const end = feed < 0 ? bytes.length : feed + 1
    for (const line of bytes.toString('utf8', start, end).split('\n')) {
      const event = parseLine(line)
      if (event) events.push(event)
    }
    start = end
  }
  return events
}

function parseLine(line: string): SessionEvent | null {
  if (line === '') return null
  try {
    const value: unknown = JSON.parse(line)
    const readable = typeof value === 'object' && value !== null && !Array.isArray(value)
    return readable ? (value as SessionEvent) : null
  } catch {
    return null
  }
}

/** Just after the last line feed: what follows is a line that isn't finished. */
export function endOfLines(bytes: Buffer): number {
  return bytes.lastIndexOf(LINE_FEED) + 1
}

export function isLineFeed(byte: number | undefined): boolean {
  return byte === LINE_FEED
}
