/** Ordinary long instructions are shown whole; only what would freeze the window is folded. */
const FOLD_CHARS = 5000
const FOLD_LINES = 200
const HEAD_CHARS = 2000
const HEAD_LINES = 40

/** The head that is shown of a huge text and the number of characters behind it; null for any other. */
export function clipLongText(text: string): { head: string; hidden: number } | null {
  if (text.length <= FOLD_CHARS && countLines(text, FOLD_LINES + 1) <= FOLD_LINES) return null
  let end = Math.min(text.length, HEAD_CHARS)
  const lastBreak = nthLineBreak(text.slice(0, end), HEAD_LINES)
  if (lastBreak >= 0) end = lastBreak
  else if (isFirstHalf(text.charCodeAt(end - 1))) end -= 1
  return { head: text.slice(0, end), hidden: text.length - end }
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
