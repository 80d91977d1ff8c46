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

/** Those of a list. One that looked like another nearby takes the next colour that is free. */
export function glyphsOf(labels: string[]): Glyph[] {
  const glyphs: Glyph[] = []
  for (const label of labels) {
    const { letter, hue } = glyphOf(label)
    const alike = glyphs.filter(glyph => glyph.letter === letter).slice(1 - HUES)
    let free = hue
    while (alike.some(glyph => glyph.hue === free)) free = (free + 1) % HUES
    glyphs.push({ letter, hue: free })
  }
  return glyphs
}
