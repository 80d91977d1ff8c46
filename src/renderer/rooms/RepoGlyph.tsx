import './repo-glyph.css'
import { glyphOf } from './glyph-of'

/** Helps to find a repository again; its name stands beside it. */
export function RepoGlyph({ repo }: { repo: string }) {
  const { letter, hue } = glyphOf(repo)
  return (
    <span className="repo-glyph" data-glyph={hue} aria-hidden="true">
      {letter}
    </span>
  )
}
