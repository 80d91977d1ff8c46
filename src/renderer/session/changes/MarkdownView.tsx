import { useMemo } from 'react'
import type { DiffFile } from '../../../shared/git/diff'
import { t } from '../../../shared/i18n'
import { countLines } from '../../../shared/long-text'
import { cutMarkdown } from '../../markdown/cut-markdown'
import { Markdown } from '../../markdown/Markdown'
import { useProgressiveParts } from '../../progressive/use-progressive-parts'
import { toMarkdownSections } from './markdown-sections'

/** As many lines fill a screen, and are drawn at once. */
const LINES_FIRST = 120

/** A changed text to be read as such. What the diff leaves out is marked, so it never passes for all. */
export function MarkdownView({ file }: { file: DiffFile }) {
  const parts = useMemo(() => partsOf(file), [file])
  const drawn = useProgressiveParts(
    parts.map(part => part.lines),
    LINES_FIRST,
  )
  return (
    <div className="file-prose" data-diff="markdown">
      {parts.slice(0, drawn).map(({ text, gapBefore }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a stretch is its place
        <section key={at}>
          {gapBefore && (
            <p className="file-gap" data-diff="gap" title={t.changes.gap}>
              ⋯
            </p>
          )}
          <Markdown text={text} />
        </section>
      ))}
    </div>
  )
}

function partsOf(file: DiffFile) {
  return toMarkdownSections(file).flatMap(section =>
    cutMarkdown(section.text, LINES_FIRST).map((text, at) => ({
      text,
      lines: countLines(text, Infinity),
      gapBefore: at === 0 && section.gapBefore,
    })),
  )
}
