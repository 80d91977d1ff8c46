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

/**
 * Names the program that folds, by its own text: the build has put all the rules into it. Read at
 * once, as an update may replace the file while this program still runs.
 */
const BUILD = nameOfBuild()

function nameOfBuild(): string | null {
  try {
    const program = readFileSync(fileURLToPath(import.meta.url))
    return createHash('sha1').update(program).digest('hex')
  } catch (error) {
    console.warn('Histories are read whole: this program can’t read itself', error)
    return null
  }
}

/** The history up to a place in the log, and what the log holds after it. */
interface KnownHistory {
  history: History
  bytes: number
  rest: Buffer
  /** The copy's own length. */
  size: number
}

/** Null when there is no copy, or none that today's rules made of this log. */
export function readHistoryCopy(path: string, logPath: string): KnownHistory | null {
  try {
    const text = readFileSync(path, 'utf8')
    const copy = asRecord(JSON.parse(text)) as unknown as HistoryCopy
    const { bytes, history } = copy
    if (BUILD === null || copy.build !== BUILD || copy.locale !== currentLocale()) return null
    if (!history) return null
    const mark = Buffer.from(copy.mark, 'base64')
    const end = readFrom(logPath, bytes - mark.length)
    if (!end?.subarray(0, mark.length).equals(mark)) return null
    return {
      history: new History(history),
      bytes,
      rest: end.subarray(mark.length),
      size: text.length,
    }
  } catch {
    return null
  }
}

/**
 * `bytes` is where the log ends. Answers the copy's length. It never brings back the folder of a
 * removed log.
 */
export async function writeHistoryCopy(
  path: string,
  logPath: string,
  bytes: number,
  history: History,
): Promise<number> {
  const mark = readFrom(logPath, Math.max(0, bytes - MARK_BYTES))?.toString('base64')
  const text = JSON.stringify({ build: BUILD, locale: currentLocale(), bytes, mark, history })
  await writeWhole(path, text, { temporary: `${path}.tmp` })
  return text.length
}
