import { repoName } from '../../shared/repos'

const HUES = 4

export interface Glyph {
  letter: string
  /** Which of the four colours. */
  hue: number
}

/** The letter of a repository and one of four colours, the same at every start. */
export function glyphOf(label: string): Glyph {
  const letter = repoName(label).match(/[\p{L}\p{N}]/u)?.[0] ?? '?'
  let hash = 0
  for (const character of label) {
    hash = (Math.imul(hash, 31) + (character.codePointAt(0) ?? 0)) >>> 0
  }
  return { letter: letter.toUpperCase(), hue: hash % HUES }
}

/** The one that a repository wears, or gets: where it would look like another, the next free colour. */
export function glyphAmong(worn: Map<string, Glyph>, label: string): Glyph {
  const known = worn.get(label)
  if (known) return known
  const glyph = glyphOf(label)
  const alike = [...worn.keys()]
    .filter(other => worn.get(other)?.letter === glyph.letter)
    .sort((a, b) => a.localeCompare(b))
  // Of many, those nearest in the list.
  const place = alike.filter(other => other.localeCompare(label) < 0).length
  const first = Math.max(0, Math.min(place - 1, alike.length - (HUES - 1)))
  const taken = alike.slice(first, first + HUES - 1).map(other => worn.get(other)?.hue)
  while (taken.includes(glyph.hue)) glyph.hue = (glyph.hue + 1) % HUES
  worn.set(label, glyph)
  return glyph
}
