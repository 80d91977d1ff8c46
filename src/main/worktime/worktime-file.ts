import { appendFileSync, mkdirSync, renameSync } from 'node:fs'
import { appendFile, mkdir, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { asName, asNumber, asRecord, asText, parseJson } from '../../shared/read'
import type { WorktimeSpan } from '../../shared/worktime'
import { isMissing } from '../stores/json-file'
import { eachLine } from './each-line'

/** Says that the time from before this record is in it. */
interface ImportMark {
  kind: string
  until: number
}

interface WorktimeRows {
  /** One for each id: the row that goes on longest. */
  spans: WorktimeSpan[]
  mark: ImportMark | null
}

/** So many rows become text in one go. */
const BATCH = 1000

/**
 * `worktime.jsonl`: a row whenever a span has grown, only ever appended, until all of them are put
 * together again. Its user lets one thing happen after the other, but for `end`.
 */
export class WorktimeFile {
  private ended = false
  /** A write that broke off may have left half a line, which would take the next one with it. */
  private torn = true

  constructor(private readonly path: string) {}

  /** Nothing where there is no file; one that can't be read rejects. Lines that are no rows don't count. */
  async read(): Promise<WorktimeRows> {
    const spans = new Map<string, WorktimeSpan>()
    let mark: ImportMark | null = null
    const take = (line: string) => {
      if (line === '') return
      const row = asRecord(parseJson(line))
      const span = readSpan(row)
      if ('kind' in row) mark = { kind: asText(row.kind), until: asNumber(row.until) ?? 0 }
      else if (span && span.end > (spans.get(span.id)?.end ?? 0)) spans.set(span.id, span)
    }
    try {
      await eachLine(this.path, take)
    } catch (error) {
      if (!isMissing(error)) throw error
      this.torn = false
    }
    return { spans: [...spans.values()], mark }
  }

  async append(rows: WorktimeSpan[]): Promise<void> {
    await mkdir(dirname(this.path), { recursive: true })
    const text = this.textToAppend(rows)
    this.torn = true
    await appendFile(this.path, text)
    this.torn = false
  }

  /** The last rows, in the moment in which the application ends. Whatever is under way may not undo them. */
  end(rows: WorktimeSpan[]): void {
    this.ended = true
    if (rows.length === 0) return
    mkdirSync(dirname(this.path), { recursive: true })
    appendFileSync(this.path, this.textToAppend(rows))
  }

  /** Puts these rows in the place of all that were written. */
  async replace({ spans, mark }: WorktimeRows): Promise<void> {
    const temporary = `${this.path}.tmp`
    await mkdir(dirname(this.path), { recursive: true })
    await writeFile(temporary, inBatches(mark ? [...spans, mark] : spans))
    // Nothing may come between this look and the renaming.
    if (this.ended) return
    renameSync(temporary, this.path)
    this.torn = false
  }

  private textToAppend(rows: WorktimeSpan[]): string {
    return (this.torn ? '\n' : '') + linesOf(rows)
  }
}

function* inBatches(rows: object[]): Generator<string> {
  for (let at = 0; at < rows.length; at += BATCH) yield linesOf(rows.slice(at, at + BATCH))
}

function linesOf(rows: object[]): string {
  return rows.map(row => `${JSON.stringify(row)}\n`).join('')
}

function readSpan(row: Record<string, unknown>): WorktimeSpan | null {
  const [id, repo] = [asName(row.id), asName(row.repo)]
  const [start, end] = [asNumber(row.start), asNumber(row.end)]
  if (id === null || repo === null || start === null || end === null || end <= start) return null
  const source = row.source === 'import' ? 'import' : 'live'
  return { id, sessionId: asText(row.sessionId), repo, start, end, source }
}
