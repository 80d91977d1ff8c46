const DELIMITER = /^\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?$/

/** The line under a table's head. Without a "|" it may be anything. */
export function isDelimiter(text: string): boolean {
  return text.includes('|') && DELIMITER.test(text.trim())
}

/**
 * The cells of a row. Each "|" divides, in code too, unless a backslash stands before it, which is then no
 * part of the text.
 */
export function splitRow(text: string): string[] {
  const row = text.trim()
  const cells: string[] = []
  let cell = ''
  let from = row.startsWith('|') ? 1 : 0
  for (;;) {
    const at = row.indexOf('|', from)
    if (at > 0 && row[at - 1] === '\\') {
      cell += `${row.slice(from, at - 1)}|`
      from = at + 1
      continue
    }
    cell += row.slice(from, at < 0 ? undefined : at)
    // Behind the last one there is no other cell.
    if (at >= 0 || cell.trim() !== '' || cells.length === 0) cells.push(cell.trim())
    if (at < 0) return cells
    cell = ''
    from = at + 1
  }
}
