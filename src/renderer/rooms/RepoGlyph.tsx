import './repo-glyph.css'
import type { Glyph } from './glyph-of'

/** Helps to find a repository again; its name stands beside it. */
export function RepoGlyph({ letter, hue }: Glyph) {
  return (
    <span className="repo-glyph" data-glyph={hue} aria-hidden="true">
      {letter}
    </span>
  )
}
