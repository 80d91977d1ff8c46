import { readFileSync } from 'node:fs'
import { rename, writeFile } from 'node:fs/promises'
import { asRecord } from '../../shared/read'
import type { SessionEvent } from '../../shared/session/events'
import { RESULT_CAP, SCREEN_RULES_VERSION } from '../../shared/session/screen-history'
import { isLineFeed, readFrom } from './log-lines'

// Beside each log lies a copy of its first lines as the window gets them. It is handed on as bytes
// and never parsed here: reading and parsing a long log whole would stop the application at every
// opening of a conversation. The file has two lines: a head, and the events without the brackets
// that would make them a JSON list.

export const COPY_FILE = 'screen.jsonl'

/** Raise it whenever the file's form changes. */
const COPY_VERSION = 2

export interface CopyHead {
  v: number
  rules: number
  cap: number
  /** How much of the log the copy stands for; ends with a line feed. */
  bytes: number
  count: number
  /** The `vantrel` calls in that part: their results may come later, and stay whole. */
  teamCalls: string[]
}

interface ScreenCopy {
  head: CopyHead
  body: Buffer
}

export function copyHead(covered: Pick<CopyHead, 'bytes' | 'count' | 'teamCalls'>): CopyHead {
  const { bytes, count, teamCalls } = covered
  return { v: COPY_VERSION, rules: SCREEN_RULES_VERSION, cap: RESULT_CAP, bytes, count, teamCalls }
}

export const NO_COPY: ScreenCopy = {
  head: copyHead({ bytes: 0, count: 0, teamCalls: [] }),
  body: Buffer.alloc(0),
}

export function bodyOf(events: SessionEvent[]): Buffer {
  return Buffer.from(events.map(event => JSON.stringify(event)).join(','))
}

/** With commas between them. They are long, and copied only once, by whoever needs them whole. */
export function joinBodies(...bodies: Buffer[]): Buffer[] {
  const comma = Buffer.from(',')
  const parts = bodies.filter(body => body.length > 0)
  return parts.flatMap((body, index) => (index === 0 ? [body] : [comma, body]))
}

// The reads below block on purpose. While a conversation is opened its session is often being
// resumed, and each step of an asynchronous read would queue behind that work.

/** Null when there is no copy, or none that today's rules made. */
export function readCopy(path: string): ScreenCopy | null {
  try {
    const bytes = readFileSync(path)
    const end = bytes.indexOf('\n')
    if (end < 0) return null
    const head = asRecord(JSON.parse(bytes.toString('utf8', 0, end)))
    const body = bytes.subarray(end + 1)
    return isCopyHead(head) && isBody(body, head.count) ? { head, body } : null
  } catch {
    return null
  }
}

function isCopyHead(head: object): head is CopyHead {
  const { v, rules, cap, teamCalls } = head as Partial<CopyHead>
  return (
    v === COPY_VERSION &&
    rules === SCREEN_RULES_VERSION &&
    cap === RESULT_CAP &&
    Array.isArray(teamCalls)
  )
}

function isBody(body: Buffer, count: number): boolean {
  if (body.includes('\n')) return false
  if (count === 0) return body.length === 0
  return body.at(0) === 0x7b && body.at(-1) === 0x7d
}

/**
 * The log from an offset on. Null when the offset isn't the start of a line there: then the copy
 * stands for another log.
 */
export function readRest(path: string, from: number): Buffer | null {
  const bytes = from >= 1 ? readFrom(path, from - 1) : null
  return bytes && isLineFeed(bytes[0]) ? bytes.subarray(1) : null
}

/** A reader finds the old copy or the new one. It never brings back the folder of a removed log. */
export async function writeCopy(path: string, head: CopyHead, body: Buffer[]): Promise<void> {
  const temporary = `${path}.tmp`
  await writeFile(temporary, [`${JSON.stringify(head)}\n`, ...body])
  await rename(temporary, path)
}
