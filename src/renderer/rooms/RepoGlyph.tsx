import './repo-glyph.css'
import { type Glyph, glyphAmong } from './glyph-of'

/** Since the window opened: none changes because others come and go. */
const worn = new Map<string, Glyph>()

/** Helps to find a repository again; its name stands beside it. */
export function RepoGlyph({ repo }: { repo: string }) {
  const { letter, hue } = glyphAmong(worn, repo)
  return (
    <span className="repo-glyph" data-glyph={hue} aria-hidden="true">
      {letter}
    </span>
  )
}
