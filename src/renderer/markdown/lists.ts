import type { Lines, Mark } from './lines'

export interface ListMark {
  ordered: boolean
  /** "-", "*", "+", "." or ")": with another one, another list begins. */
  sign: string
  start: number
  /** The characters of its indentation, its mark and the blanks behind that. */
  width: number
  /** The column at which its text stands, and with it all that belongs to it. */
  column: number
}

const MARK = /^([ \t]*)(?:([-*+])|([0-9]{1,9})([.)]))([ \t]+|$)/

export function listMarkOf(text: string): ListMark | null {
  const match = MARK.exec(text)
  if (!match) return null
  const [all, indent = '', bullet, number = '', closing = '', gap = ''] = match
  const rest = text.slice(all.length)
  const mark = indent.length + (bullet ?? number + closing).length
  // Five blanks and more are those of a code, not of the list.
  const isWide = columnOf(gap) > 4 || rest === ''
  return {
    ordered: bullet === undefined,
    sign: bullet ?? closing,
    start: bullet === undefined ? Number(number) : 1,
    width: isWide ? Math.min(mark + 1, text.length) : all.length,
    column: columnOf(indent) + (mark - indent.length) + (isWide ? 1 : columnOf(gap)),
  }
}

interface Rules {
  goesOn(text: string, mark: Mark | null): boolean
  flow(): { isOpen: boolean; add(line: string): void }
}

/**
 * The items of the list that begins at a line. A line belongs to the item that its indentation reaches, or
 * goes on with its last paragraph.
 */
export function readItems(
  { texts, marks }: Lines,
  from: number,
  to: number,
  first: ListMark,
  { goesOn, flow }: Rules,
): { items: string[][]; loose: boolean; next: number } {
  const items: string[][] = []
  let loose = false
  let at = from
  let item: ListMark | null = first
  while (item) {
    const { column } = item
    const open = flow()
    const inside = [texts[at]!.slice(item.width)]
    open.add(inside[0]!)
    let blanks = 0
    item = null
    for (at += 1; at < to; at++) {
      const text = texts[at]!
      if (text.trim() === '') {
        blanks += 1
        // An empty item has no text that could come later.
        if (inside.length === 1 && inside[0]!.trim() === '') break
        continue
      }
      const isReached = indentOf(text) >= column
      if (!isReached) {
        const next = listMarkOf(text)
        if (next && next.sign === first.sign && next.ordered === first.ordered && !isRule(text))
          item = next
        if (item || blanks > 0 || !open.isOpen || !goesOn(text, marks[at]!)) break
      }
      for (; blanks > 0; blanks--) {
        inside.push('')
        open.add('')
        loose = true
      }
      const line = isReached ? withoutIndent(text, column) : text.trimStart()
      open.add(line)
      inside.push(line)
    }
    if (item && blanks > 0) loose = true
    items.push(inside)
  }
  return { items, loose, next: at }
}

function isRule(text: string): boolean {
  return /^[ \t]*(?:(?:-[ \t]*){3,}|(?:\*[ \t]*){3,})$/.test(text)
}

/** Tabs lead to the next column of four. */
function columnOf(blanks: string): number {
  let column = 0
  for (const blank of blanks) column += blank === '\t' ? 4 - (column % 4) : 1
  return column
}

function indentOf(text: string): number {
  return columnOf(/^[ \t]*/.exec(text)![0])
}

function withoutIndent(text: string, column: number): string {
  let at = 0
  for (let reached = 0; reached < column && at < text.length; at++) {
    reached += text[at] === '\t' ? 4 - (reached % 4) : 1
  }
  return text.slice(at)
}
