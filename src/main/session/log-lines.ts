import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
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

/** A log from an offset on, read without a pause. Null when it isn't as long, or can't be opened. */
export function readFrom(path: string, from: number): Buffer | null {
  let file: number
  try {
    file = openSync(path, 'r')
  } catch {
    return null
  }
  try {
    const { size } = fstatSync(file)
    if (!(from >= 0 && from <= size)) return null
    const bytes = Buffer.allocUnsafe(size - from)
    for (let done = 0; done < bytes.length; ) {
      const read = readSync(file, bytes, done, bytes.length - done, from + done)
      if (read === 0) return null
      done += read
    }
    return bytes
  } finally {
    closeSync(file)
  }
}
