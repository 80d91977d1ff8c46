import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { currentLocale } from '../../shared/i18n'
import { asRecord } from '../../shared/read'
import { History, type StoredHistory } from '../../shared/session/history'
import { writeWhole } from '../stores/write-whole'
import { readFrom } from './log-lines'

// Beside each log lies what its first lines fold into, so that a start need not read them. It is
// only ever a copy: whatever is odd about it, the log is read whole and nobody notices.

export const HISTORY_FILE = 'history.json'

/** How much of the log's end the copy holds, to know the log again. */
const MARK_BYTES = 200

interface HistoryCopy {
  /** Another build may fold the same events otherwise, and some of it is text of a language. */
  build: string
  locale: string
  /** How much of the log the copy stands for; ends with a line feed. */
  bytes: number
  /** The end of that part (base64). */
  mark: string
  history: StoredHistory
}

let build: string | null = null

/** A name for the program that folds: its own text, into which the build has put all the rules. */
function thisBuild(): string {
  const program = () => readFileSync(fileURLToPath(import.meta.url))
  build ??= createHash('sha1').update(program()).digest('hex')
  return build
}

/** The history up to a place in the log, and what the log holds after it. */
export interface KnownHistory {
  history: History
  bytes: number
  rest: Buffer
}

/** Null when there is no copy, or none that today's rules made of this log. */
export function readHistoryCopy(path: string, logPath: string): KnownHistory | null {
  try {
    const copy = asRecord(JSON.parse(readFileSync(path, 'utf8'))) as unknown as HistoryCopy
    const { bytes, history } = copy
    if (copy.build !== thisBuild() || copy.locale !== currentLocale() || !history) return null
    const mark = Buffer.from(copy.mark, 'base64')
    const end = readFrom(logPath, bytes - mark.length)
    if (!end?.subarray(0, mark.length).equals(mark)) return null
    return { history: new History(history), bytes, rest: end.subarray(mark.length) }
  } catch {
    return null
  }
}

/** `bytes` is where the log ends. It never brings back the folder of a removed log. */
export async function writeHistoryCopy(
  path: string,
  logPath: string,
  bytes: number,
  history: History,
): Promise<void> {
  const mark = readFrom(logPath, Math.max(0, bytes - MARK_BYTES))?.toString('base64')
  const copy = { build: thisBuild(), locale: currentLocale(), bytes, mark, history }
  await writeWhole(path, JSON.stringify(copy), { temporary: `${path}.tmp` })
}
