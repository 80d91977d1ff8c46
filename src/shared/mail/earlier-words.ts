/** So many letters in a row stand elsewhere only where they were quoted from. */
const PIECE = 8
/** Of a thread that says more, the rest counts as new wherever it is quoted. */
const MOST_PIECES = 500_000

/**
 * What the mails of a thread have said so far. Programs break quoted lines anew, and write bold words,
 * lists and links in their own way: only letters and digits count. Strangers write all of it, so each text
 * is read once, however many lines ask for it.
 */
export class EarlierWords {
  /** All pieces of the mails, and each line that is shorter than one. */
  private readonly pieces = new Set<string>()

  add(text: string): void {
    const lines = text.split('\n').map(lettersOf)
    const letters = lines.join('')
    for (const line of lines) if (line.length < PIECE) this.pieces.add(line)
    for (let at = 0; at + PIECE <= letters.length && this.pieces.size < MOST_PIECES; at++) {
      this.pieces.add(letters.slice(at, at + PIECE))
    }
  }

  /** Of lines that stand below each other: which of them add nothing. */
  hold(quotation: string[]): boolean[] {
    const lines = quotation.map(lettersOf)
    const letters = lines.join('')
    if (letters.length < PIECE) {
      const isKnown = letters === '' || this.pieces.has(letters)
      return lines.map(() => isKnown)
    }
    const known = new Uint8Array(letters.length)
    for (let at = 0; at + PIECE <= letters.length; at++) {
      if (this.pieces.has(letters.slice(at, at + PIECE))) known.fill(1, at, at + PIECE)
    }
    let end = 0
    let isKnown = true
    return lines.map(line => {
      const start = end
      end += line.length
      // A line without words goes with the one above it.
      if (line !== '') isKnown = !known.subarray(start, end).includes(0)
      return isKnown
    })
  }
}

function lettersOf(line: string): string {
  return line.replace(/[^\p{L}\p{N}]+/gu, '')
}
