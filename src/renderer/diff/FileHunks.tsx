import type { DiffHunk } from '../../shared/git/diff'
import { useProgressiveParts } from '../progressive/use-progressive-parts'
import { type HunkLayout, HunkView, LINES_FIRST } from './HunkView'

export interface FileHunksProps {
  hunks: DiffHunk[]
  lang: string
  layout?: HunkLayout
}

/** All that changed in one file. A thousand small hunks come in slices too, as one large one does. */
export function FileHunks({ hunks, lang, layout }: FileHunksProps) {
  const sizes = hunks.map(({ lines }) => lines.length)
  const drawn = useProgressiveParts(sizes, LINES_FIRST)
  return hunks.slice(0, drawn).map((hunk, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: headers repeat, and a hunk is its place
    <HunkView key={at} hunk={hunk} lang={lang} layout={layout} />
  ))
}
