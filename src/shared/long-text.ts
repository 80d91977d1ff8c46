/** Ordinary long instructions are shown whole; only what would freeze the window is folded. */
const FOLD_CHARS = 5000
const FOLD_LINES = 200
const HEAD_CHARS = 2000
const HEAD_LINES = 40

/** The head that is shown of a huge text and the number of characters behind it; null for any other. */
export function clipLongText(text: string): { head: string; hidden: number } | null {
  if (text.length <= FOLD_CHARS && countLines(text, FOLD_LINES + 1) <= FOLD_LINES) return null
  const start = headOf(text, HEAD_CHARS)
  const lastBreak = nthLineBreak(start, HEAD_LINES)
  const head = lastBreak < 0 ? start : start.slice(0, lastBreak)
  return { head, hidden: text.length - head.length }
}

/** One line cut to a length, with a sign that it went on. */
export function shorten(text: string, max: number): string {
  return text.length > max ? `${headOf(text, max)}…` : text
}

/** No half of a character stays at the end. */
function headOf(text: string, max: number): string {
  return text.slice(0, isFirstHalf(text.charCodeAt(max - 1)) ? max - 1 : max)
}

/** Counts no further than `limit`. */
export function countLines(text: string, limit: number): number {
  let lines = 1
  for (let at = text.indexOf('\n'); at >= 0 && lines < limit; at = text.indexOf('\n', at + 1)) {
    lines += 1
  }
  return lines
}

function nthLineBreak(text: string, n: number): number {
  let at = -1
  for (let found = 0; found < n; found++) {
    at = text.indexOf('\n', at + 1)
    if (at < 0) return -1
  }
  return at
}

function isFirstHalf(unit: number): boolean {
  return unit >= 0xd800 && unit < 0xdc00
}
