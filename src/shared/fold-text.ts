/** A text as it is searched: small letters, and one form for all that reads the same. */
interface FoldedText {
  text: string
  /** Where each unit of it stands in the source; null when nothing has moved. */
  at: number[] | null
  /** Of the source. */
  length: number
}

const ASCII = /^[\0-\x7f]*$/
const SOUND_MARK = /^[\u3099\u309a]$/

/** Every character's folded form, for the life of the window: there are few, and each comes often. */
const folds = new Map<string, string>()

function foldChar(char: string): string {
  let folded = folds.get(char)
  if (folded === undefined) {
    folded = char.normalize('NFKC').toLowerCase()
    folds.set(char, folded)
  }
  return folded
}

/**
 * Folds character by character: normalizing a whole text changes its length ("ｶﾞ" becomes one
 * character), and a hit must be found again in the source.
 */
export function fold(source: string): FoldedText {
  const { length } = source
  if (ASCII.test(source)) return { text: source.toLowerCase(), at: null, length }
  const units: string[] = []
  const at: number[] = []
  let moved = false
  let place = 0
  for (const char of source) {
    const folded = foldChar(char)
    const joined = SOUND_MARK.test(folded) && units.length > 0 ? join(units.at(-1)!, folded) : null
    if (joined) {
      units[units.length - 1] = joined
    } else {
      for (let i = 0; i < folded.length; i++) {
        units.push(folded[i]!)
        at.push(place)
      }
    }
    moved ||= joined !== null || folded.length !== char.length
    place += char.length
  }
  return { text: units.join(''), at: moved ? at : null, length }
}

/** A kana and its sound mark as the one character they make; null when they make none. */
function join(kana: string, mark: string): string | null {
  const joined = (kana + mark).normalize('NFC')
  return joined.length === 1 ? joined : null
}

/** Blanks alone look for nothing; within a query they count. */
export function foldQuery(query: string): string {
  return query.trim() === '' ? '' : fold(query).text
}

/** From and to in the source. */
type Hit = [start: number, end: number]

export function findInText(source: string, query: string): Hit[] {
  return findFolded(fold(source), foldQuery(query))
}

function findFolded(folded: FoldedText, query: string, limit = Infinity): Hit[] {
  const hits: Hit[] = []
  if (query === '') return hits
  let found = folded.text.indexOf(query)
  while (found >= 0 && hits.length < limit) {
    const end = found + query.length
    hits.push([folded.at?.[found] ?? found, originalEnd(folded, end)])
    found = folded.text.indexOf(query, end)
  }
  return hits
}

/** A hit that ends within what one character was folded to takes in the whole character. */
function originalEnd({ at, length }: FoldedText, end: number): number {
  if (!at) return end
  const last = at[end - 1]
  let next = end
  while (next < at.length && at[next] === last) next += 1
  return at[next] ?? length
}
