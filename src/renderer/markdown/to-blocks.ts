import { cutSummary, findEnd } from './details'
import { closesFence, Lines, type Mark } from './lines'
import type { MarkdownBlock, MarkdownInline, MarkdownOptions } from './markdown'
import { toInlines } from './to-inlines'

// Each of these looks at one line and can't run back and forth over it.
const HEADING = /^(#{1,3})\s+/
const QUOTE = /^\s*>\s?/
const BULLET = /^\s*[-*]\s+/
const NUMBERED = /^\s*[0-9]+[.)]\s+/
const TABLE_DELIM = /^\s*\|(?:\s*:?-+:?\s*\|)+\s*$/

/** Deeper ones are shown as they are written. */
const MAX_NESTED_DETAILS = 32

/**
 * Markdown as it occurs in conversations and on GitHub, as blocks to draw. It never makes markup,
 * so no text of a session or a stranger reaches the page as such.
 */
export function toBlocks(source: string, options: MarkdownOptions = {}): MarkdownBlock[] {
  const lines = new Lines(source)
  return readBlocks(lines, 0, lines.texts.length, options, 0)
}

/** The blocks of the lines from `at` up to `to`. */
function readBlocks(
  lines: Lines,
  at: number,
  to: number,
  options: MarkdownOptions,
  nested: number,
): MarkdownBlock[] {
  const { texts, marks } = lines
  const blocks: MarkdownBlock[] = []
  let paragraph: string[] = []

  while (at < to) {
    const text = texts[at]!
    const block = readBlock(text, marks[at]!)
    if (block || isBlank(text)) closeParagraph()
    if (block) {
      blocks.push(block)
    } else {
      if (!isBlank(text)) paragraph.push(text)
      at += 1
    }
  }
  closeParagraph()
  return blocks

  function closeParagraph(): void {
    if (paragraph.length === 0) return
    blocks.push({ kind: 'paragraph', inlines: toInlines(paragraph.join('\n'), options) })
    paragraph = []
  }

  /** The block that starts at this line, with `at` moved behind it. Null for a paragraph's line. */
  function readBlock(text: string, mark: Mark | null): MarkdownBlock | null {
    if (mark && mark.fence > 0) return readCode(mark)
    if (mark && mark.detailsOpen > 0) return readDetails(mark)
    const heading = textAfter(HEADING, text)
    if (heading !== null) {
      at += 1
      const level = HEADING.exec(text)![1]!.length as 1 | 2 | 3
      return { kind: 'heading', level, inlines: toInlines(heading, options) }
    }
    if (textAfter(QUOTE, text) !== null) {
      const quoted = takeWhile(next => textAfter(QUOTE, next))
      return { kind: 'quote', inlines: toInlines(quoted.join('\n'), options) }
    }
    const row = tableRow(text)
    if (row !== null && at + 1 < to && TABLE_DELIM.test(texts[at + 1]!)) {
      at += 2
      const rows = takeWhile(tableRow)
      return {
        kind: 'table',
        header: splitCells(row, options),
        rows: rows.map(cells => splitCells(cells, options)),
      }
    }
    for (const form of [BULLET, NUMBERED]) {
      if (textAfter(form, text) !== null) return readList(form)
    }
    return null
  }

  function takeWhile(read: (text: string, mark: Mark | null) => string | null): string[] {
    const taken: string[] = []
    for (; at < to; at++) {
      const text = read(texts[at]!, marks[at]!)
      if (text === null) break
      taken.push(text)
    }
    return taken
  }

  function readCode({ fence, lang }: Mark): MarkdownBlock {
    at += 1
    const content = takeWhile((text, mark) => (closesFence(mark, fence) ? null : text))
    at += 1
    return { kind: 'code', lang, text: content.join('\n') }
  }

  function readList(form: RegExp): MarkdownBlock {
    const items: MarkdownInline[][] = []
    const start = form === NUMBERED ? Number.parseInt(texts[at]!, 10) : 1
    for (;;) {
      const text = at < to ? textAfter(form, texts[at]!) : null
      if (text === null) break
      at += 1
      const more = takeWhile((next, mark) => (isLazyContinuation(next, mark) ? next.trim() : null))
      items.push(toInlines([text, ...more].join(' '), options))
    }
    return { kind: 'list', ordered: form === NUMBERED, ...(start !== 1 && { start }), items }
  }

  function readDetails(opening: Mark): MarkdownBlock {
    const start = at
    const written = texts[start]!
    lines.set(start, written.slice(opening.detailsOpen))
    const { next, end } = findEnd(lines, start, to)
    at = next
    if (nested === MAX_NESTED_DETAILS) {
      lines.set(start, written)
      return { kind: 'paragraph', inlines: toInlines(lines.join(start, next), options) }
    }
    if (end !== null) lines.set(next - 1, texts[next - 1]!.slice(0, end))
    const { label, from } = cutSummary(lines, start, next)
    return {
      kind: 'details',
      summary: toInlines(label || 'Details', options),
      blocks: readBlocks(lines, from, next, options, nested + 1),
    }
  }
}

function isBlank(text: string): boolean {
  return !/\S/.test(text)
}

/** What follows a line's mark, or null without the mark. A line with a carriage return has none. */
function textAfter(mark: RegExp, line: string): string | null {
  const match = mark.exec(line)
  if (!match || line.endsWith('\r')) return null
  const text = line.slice(match[0].length)
  return text.includes('\r') ? null : text
}

/** The text of a list's item goes on without indentation. */
function isLazyContinuation(text: string, mark: Mark | null): boolean {
  return (
    !isBlank(text) &&
    ![BULLET, NUMBERED, HEADING, QUOTE].some(form => textAfter(form, text) !== null) &&
    !(mark && (mark.fence > 0 || mark.detailsOpen > 0)) &&
    tableRow(text) === null
  )
}

/** What stands between a row's first and last "|". */
function tableRow(line: string): string | null {
  const row = line.trim()
  return row.length > 2 && row.startsWith('|') && row.endsWith('|') ? row.slice(1, -1) : null
}

function splitCells(row: string, options: MarkdownOptions): MarkdownInline[][] {
  return row.split('|').map(cell => toInlines(cell.trim(), options))
}
