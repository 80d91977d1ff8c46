import { repoName } from '../../shared/repos'

/** The letter of a repository and one of four colours, the same at every start. */
export function glyphOf(label: string): { letter: string; hue: number } {
  const letter = repoName(label).match(/[\p{L}\p{N}]/u)?.[0] ?? '?'
  let hash = 0
  for (const character of label) {
    hash = (Math.imul(hash, 31) + (character.codePointAt(0) ?? 0)) >>> 0
  }
  return { letter: letter.toUpperCase(), hue: hash % 4 }
}
