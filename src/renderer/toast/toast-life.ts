/** Long enough to be noticed, however short the text is. */
const SHORTEST_MS = 4000
const NOTICE_MS = 1500
const LETTER_MS = 70
/** A Japanese character says as much as a few letters. */
const CHARACTER_MS = 150

/** How long a notice has to stand: as long as it takes to read it, and those that stand with it. */
export function toastLife(texts: string[]): number {
  const reading = texts.reduce((sum, text) => sum + readingMs(text), NOTICE_MS)
  return Math.max(SHORTEST_MS, reading)
}

function readingMs(text: string): number {
  const wide = text.match(/[\u3000-\u9fff\uff00-\uffef]/g)?.length ?? 0
  return wide * CHARACTER_MS + (text.length - wide) * LETTER_MS
}
