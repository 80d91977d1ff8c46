import { currentLocale, type Locale, t } from '../../shared/i18n'
import type { ReadabilityLimits } from '../../shared/i18n/ja/catchup'
import { classesOf, decodeHtml, htmlPieces } from './html'

const LIMITS: Record<Locale, ReadabilityLimits> = {
  ja: { paragraph: 120, columns: 6, cell: 30 },
  en: { paragraph: 240, columns: 6, cell: 60 },
}

/** How long a page's parts may grow. The writer is told the same numbers. */
export function catchupLimits(): ReadabilityLimits {
  return LIMITS[currentLocale()]
}

interface BodyCheck {
  ok: boolean
  /** Each of them asks for a rewrite. */
  issues: string[]
  hints: string[]
}

const MAX_QUOTE = 40
const MAX_PARAGRAPHS = 5
const MAX_PATHS = 3
const MAX_IDENTIFIERS = 5

/** Elements that end a paragraph by beginning, or by ending around it. */
const BLOCKS = new Set(
  `address article aside blockquote details div dl dt dd fieldset figcaption figure footer h1 h2 h3
  h4 h5 h6 header hr li main nav ol p pre section summary table tbody td tfoot th thead tr ul`.split(
    /\s+/,
  ),
)
const MAY_HOLD_NAMES = new Set(['details', 'section', 'div', 'table'])

/** Measures a written page against the rules of readability that its writer was given. */
export function checkCatchupBody(body: string): BodyCheck {
  const { check } = t.catchup
  const limits = catchupLimits()
  const { prose, paragraphs, tables, hasFigure } = readProse(body)
  const issues: string[] = []

  const long = paragraphs.filter(({ length }) => length > limits.paragraph)
  for (const text of long.slice(0, MAX_PARAGRAPHS)) {
    issues.push(check.longParagraph(text.length, limits.paragraph, quote(text)))
  }
  const more = long.length - MAX_PARAGRAPHS
  if (more > 0) issues.push(check.moreLongParagraphs(more))

  const paths = distinct(
    prose
      .match(/[\w./-]+/g)
      ?.map(withoutFullStop)
      .filter(isPath),
  )
  if (paths.length > 0) {
    const shown = paths.slice(0, MAX_PATHS).join(' / ')
    issues.push(check.paths(shown, Math.max(0, paths.length - MAX_PATHS)))
  }

  for (const { columns, cells } of tables) {
    if (columns > limits.columns) issues.push(check.wideTable(columns, limits.columns))
    const first = cells.find(({ length }) => length > limits.cell)
    if (first === undefined) continue
    const longest = cells.reduce((most, { length }) => Math.max(most, length), 0)
    issues.push(check.longCell(longest, limits.cell, quote(first)))
  }

  const hints = hasFigure ? [] : [check.noFigure]
  const identifiers = distinct(prose.match(/\w+/g)?.filter(word => /^[a-z].*[A-Z]/.test(word)))
  if (identifiers.length > 0) {
    hints.push(check.camelCase(identifiers.slice(0, MAX_IDENTIFIERS).join(' / ')))
  }
  return { ok: issues.length === 0, issues, hints }
}

interface Table {
  /** Of its widest row. */
  columns: number
  cells: string[]
}

/** What a person reads of the page at first: no code, and none of the names that stand in it. */
function readProse(body: string) {
  const prose: string[] = []
  const paragraphs: string[] = []
  const tables: Table[] = []
  const openTables: (Table & { row: number; cell: string[] | null })[] = []
  let paragraph: string[] | null = null
  let hidden: { name: string; depth: number } | null = null
  let hasFigure = false

  const endParagraph = () => {
    if (paragraph) paragraphs.push(plain(paragraph))
    paragraph = null
  }
  const endCell = () => {
    const table = openTables.at(-1)
    if (table?.cell) table.cells.push(plain(table.cell))
    if (table) table.cell = null
  }

  for (const piece of htmlPieces(body)) {
    if (piece.kind === 'text') {
      if (hidden) continue
      prose.push(piece.text)
      paragraph?.push(piece.text)
      openTables.at(-1)?.cell?.push(piece.text)
      continue
    }
    const { kind, name } = piece
    const classes = kind === 'open' ? classesOf(piece.attributes) : []
    hasFigure ||= name === 'svg' || classes.includes('fig')
    if (hidden) {
      if (name === hidden.name) hidden.depth += kind === 'open' ? 1 : -1
      if (hidden.depth === 0) hidden = null
      continue
    }
    const holdsNames = MAY_HOLD_NAMES.has(name) && classes.includes('refs')
    if (kind === 'open' && (name === 'pre' || name === 'code' || holdsNames)) {
      hidden = { name, depth: 1 }
    }
    if (!BLOCKS.has(name)) continue

    prose.push(' ')
    endParagraph()
    if (hidden) continue
    if (/^t[dhr]$|^table$/.test(name)) endCell()
    if (kind === 'close') {
      if (name === 'table') openTables.pop()
    } else if (name === 'p') paragraph = []
    else if (name === 'table') {
      const table = { columns: 0, cells: [], row: 0, cell: null }
      tables.push(table)
      openTables.push(table)
    } else {
      const table = openTables.at(-1)
      if (!table) continue
      if (name === 'tr') table.row = 0
      if (name !== 'td' && name !== 'th') continue
      table.cell = []
      table.columns = Math.max(table.columns, ++table.row)
    }
  }
  endParagraph()
  endCell()
  return { prose: decodeHtml(prose.join('')), paragraphs, tables, hasFigure }
}

function plain(pieces: string[]): string {
  return decodeHtml(pieces.join('')).replace(/\s+/g, ' ').trim()
}

function quote(text: string): string {
  return text.length > MAX_QUOTE ? `${text.slice(0, MAX_QUOTE)}…` : text
}

function distinct(words: string[] = []): string[] {
  return [...new Set(words)]
}

function withoutFullStop(word: string): string {
  let end = word.length
  while (word[end - 1] === '.') end--
  return word.slice(0, end)
}

/** A folder, and a file with an ending. */
function isPath(word: string): boolean {
  const slash = word.lastIndexOf('/')
  return slash > 0 && /[\w-]\.[a-z]{1,6}$/i.test(word.slice(Math.max(slash + 1, word.length - 8)))
}
