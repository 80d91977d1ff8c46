import './diff.css'
import { type CSSProperties, memo, useMemo } from 'react'
import type { DiffHunk, DiffLine } from '../../shared/git/diff'
import { shorten } from '../../shared/long-text'
import { markUnseen } from '../../shared/outside-text'
import { drawCode } from '../markdown/draw-code'
import { useProgressive } from '../progressive/use-progressive'
import { type SplitRow, toSplitRows } from './diff-rows'

/** How many rows are drawn at once, and how many more after each painted frame. */
export const LINES_FIRST = 120

/** A line of minified code holds 100,000 tokens, each an element, and can be megabytes long. */
const MAX_TOKENS = 100
const MAX_CHARS = 50_000

export type HunkLayout = 'split' | 'unified'

interface HunkViewProps {
  hunk: DiffHunk
  /** As `langOf` gives it. */
  lang: string
  layout?: HunkLayout
}

/** One stretch of a diff: the old text beside the new one, or both in one column. */
export const HunkView = memo(function HunkView({ hunk, lang, layout = 'split' }: HunkViewProps) {
  return (
    <div className="hunk" data-diff="hunk">
      <p className="hunk-head clip mono">{markUnseen(hunk.header)}</p>
      {layout === 'split' ? (
        <SplitHunk lines={hunk.lines} lang={lang} />
      ) : (
        <UnifiedHunk lines={hunk.lines} lang={lang} />
      )}
    </div>
  )
})

interface LinesProps {
  lines: DiffLine[]
  lang: string
}

function SplitHunk({ lines, lang }: LinesProps) {
  const rows = useMemo(() => toSplitRows(lines), [lines])
  const parts = useDrawnParts(rows)
  return (
    <div className="hunk-sides">
      {(['left', 'right'] as const).map(side => (
        <div key={side} className="hunk-column">
          <div>
            {parts.map((part, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
              <Side key={at} rows={part} side={side} lang={lang} />
            ))}
          </div>
        </div>
      ))}
    </div>
  )
}

function UnifiedHunk({ lines, lang }: LinesProps) {
  const parts = useDrawnParts(lines)
  return (
    <div className="hunk-column">
      <div>
        {parts.map((part, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
          <UnifiedLines key={at} lines={part} lang={lang} />
        ))}
      </div>
    </div>
  )
}

/** Those of the rows that may be drawn now, in parts that stay the same when more follow. */
function useDrawnParts<Row>(rows: Row[]): Row[][] {
  const parts = useMemo(() => {
    const all: Row[][] = []
    for (let at = 0; at < rows.length; at += LINES_FIRST) all.push(rows.slice(at, at + LINES_FIRST))
    return all
  }, [rows])
  return parts.slice(0, Math.ceil(useProgressive(rows.length, LINES_FIRST) / LINES_FIRST))
}

interface SideProps {
  rows: SplitRow[]
  side: keyof SplitRow
  lang: string
}

const Side = memo(function Side({ rows, side, lang }: SideProps) {
  return (
    <div className="diff-part" style={sizeOf(rows.map(row => row[side]))}>
      {rows.map((row, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place
        <SideLine key={at} line={row[side]} side={side} lang={lang} />
      ))}
    </div>
  )
})

const UnifiedLines = memo(function UnifiedLines({ lines, lang }: LinesProps) {
  return (
    <div className="diff-part" style={sizeOf(lines)}>
      {lines.map((line, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
        <UnifiedLine key={at} line={line} lang={lang} />
      ))}
    </div>
  )
})

/** What the browser reckons with while the lines are out of sight and it leaves them alone. */
function sizeOf(lines: (DiffLine | null)[]): CSSProperties {
  const widest = lines.reduce((width, line) => Math.max(width, line?.text.length ?? 0), 0)
  return { '--lines': lines.length, '--widest': Math.min(widest, MAX_CHARS) } as CSSProperties
}

interface SideLineProps {
  line: DiffLine | null
  side: keyof SplitRow
  lang: string
}

const SideLine = memo(function SideLine({ line, side, lang }: SideLineProps) {
  return (
    <div className={`diff-line ${line?.kind ?? 'missing'}`} data-diff="line">
      <i>{side === 'left' ? line?.oldLine : line?.newLine}</i>
      {drawText(line?.text, lang)}
    </div>
  )
})

const MARKS: Record<DiffLine['kind'], string> = { removed: '−', added: '+', context: ' ' }

const UnifiedLine = memo(function UnifiedLine({ line, lang }: { line: DiffLine; lang: string }) {
  return (
    <div className={`diff-line unified ${line.kind}`} data-diff="line">
      <i>{line.oldLine}</i>
      <i>{line.newLine}</i>
      <i className="diff-mark">{MARKS[line.kind]}</i>
      {drawText(line.text, lang)}
    </div>
  )
})

/** An empty line is copied as one, and keeps its height. */
function drawText(text = '', lang: string) {
  return text === '' ? ' ' : drawCode(lang, shorten(text, MAX_CHARS), MAX_TOKENS)
}
