import { twoDigits } from './numbers'

/** A stretch of time in which a session's AI worked. Times are epoch milliseconds. */
export interface WorktimeSpan extends TimeRange {
  id: string
  sessionId: string
  /** "owner/repo" as `origin` has it, or the folder's name without one. */
  repo: string
  source: 'live' | 'import'
}

/** In epoch milliseconds; the end is later than the start. */
export interface TimeRange {
  start: number
  end: number
}

export interface WorktimeDay {
  /** Local, "2026-12-31". */
  date: string
  first: number
  /** At most the midnight after it. */
  last: number
  total: number
  bars: TimeRange[]
}

export interface MonthReport {
  total: number
  days: WorktimeDay[]
}

/** A shorter pause counts as work. */
export const JOIN_GAP_MS = 30 * 60_000
/** Of the clock, also on a day that has 23 or 25 hours. */
export const DAY_MIN = 24 * 60

/** Who owns the span's repository; one without an `origin` belongs to nobody but itself. */
function ownerOf({ repo }: WorktimeSpan): string {
  return repo.split('/')[0]!
}

export function ownersOf(spans: WorktimeSpan[]): string[] {
  return [...new Set(spans.map(ownerOf))].sort((a, b) => a.localeCompare(b))
}

/** Who is shown until the user chooses: somebody who worked in that month, if anybody did. */
export function defaultOwner(spans: WorktimeSpan[], year: number, month: number): string | null {
  const { start, end } = monthRange(year, month)
  const inMonth = spans.filter(span => span.end > start && span.start < end)
  return ownersOf(inMonth)[0] ?? ownersOf(spans)[0] ?? null
}

/** Work of several sessions at once counts once, and short pauses belong to it. */
function workBlocks(ranges: TimeRange[]): TimeRange[] {
  const blocks: TimeRange[] = []
  const sorted = ranges.filter(({ start, end }) => end > start).sort((a, b) => a.start - b.start)
  for (const { start, end } of sorted) {
    const last = blocks.at(-1)
    if (last && start - last.end < JOIN_GAP_MS) last.end = Math.max(last.end, end)
    else blocks.push({ start, end })
  }
  return blocks
}

/** `month` counts from 1. */
export function monthReport(
  spans: WorktimeSpan[],
  owner: string,
  year: number,
  month: number,
): MonthReport {
  const range = monthRange(year, month)
  const days = new Map<string, WorktimeDay>()
  for (const block of workBlocks(spans.filter(span => ownerOf(span) === owner))) {
    const end = Math.min(block.end, range.end)
    // Cut only now, so that a short pause over midnight on the first counts as well.
    for (let start = Math.max(block.start, range.start); start < end; ) {
      const bar = { start, end: Math.min(end, midnightAfter(start)) }
      addBar(days, bar)
      start = bar.end
    }
  }
  // Blocks come in their order, and so do the days.
  const list = [...days.values()]
  return { total: list.reduce((sum, { total }) => sum + total, 0), days: list }
}

function addBar(days: Map<string, WorktimeDay>, bar: TimeRange): void {
  const date = localDate(bar.start)
  const day = days.get(date) ?? { date, first: bar.start, last: 0, total: 0, bars: [] }
  day.last = bar.end
  day.total += bar.end - bar.start
  day.bars.push(bar)
  days.set(date, day)
}

function monthRange(year: number, month: number): TimeRange {
  return { start: +new Date(year, month - 1, 1), end: +new Date(year, month, 1) }
}

/** By the calendar: a day doesn't always have 24 hours. */
function midnightAfter(time: number): number {
  const date = new Date(time)
  return +new Date(date.getFullYear(), date.getMonth(), date.getDate() + 1)
}

function localDate(time: number): string {
  const date = new Date(time)
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join('-')
}

/** "12:05", which a spreadsheet reads as a time. */
export function fmtDuration(ms: number): string {
  const minutes = Math.round(ms / 60_000)
  return `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}`
}

/** The time of day on that date. The midnight that ends it is "24:00": an end never comes before its start. */
export function fmtClock(time: number, date: string): string {
  if (localDate(time) !== date) return '24:00'
  const at = new Date(time)
  return `${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`
}

/** As the clock shows it on that date, from 0 to 1440. */
export function minuteOfDay(time: number, date: string): number {
  if (localDate(time) !== date) return DAY_MIN
  const at = new Date(time)
  return at.getHours() * 60 + at.getMinutes() + at.getSeconds() / 60
}

interface TableLabels {
  header: string[]
  total: string
}

/** For a spreadsheet: a line for each day, and the month's total. */
export function toTsv({ days, total }: MonthReport, labels: TableLabels): string {
  const rows = days.map(day => [
    day.date,
    fmtClock(day.first, day.date),
    fmtClock(day.last, day.date),
    fmtDuration(day.total),
  ])
  return [labels.header, ...rows, [labels.total, '', '', fmtDuration(total)]]
    .map(row => row.join('\t'))
    .join('\n')
}
