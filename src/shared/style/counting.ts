// What a draft is measured by. Sessions paste anything, also a log full of open brackets, and all
// sessions wait while it is counted: nothing here may run over the same text twice.

interface Span {
  open: string
  close: string
  /** What follows the end and makes it something else. */
  unlessBefore?: string
}

/** Gaps for the person to fill, such as "[date here]". "[text](address)" is a link. */
const HOLES: Span[] = [
  { open: '〔', close: '〕' },
  { open: '[', close: ']', unlessBefore: '(' },
]
const QUOTES: Span[] = [
  { open: '「', close: '」' },
  { open: '『', close: '』' },
  { open: '"', close: '"' },
]

/** Holes don't count. A quotation is one word of its sentence, whatever stops are in it. */
export function countSentences(text: string): number {
  const words = replaceSpans(replaceSpans(text, HOLES, ''), QUOTES, 'Q')
  return words
    .split(/[。．！？!?\n\r\u2028\u2029]+|\.(?=\s|$)/)
    .filter(piece => /[\p{L}\p{N}]/u.test(piece)).length
}

/** Without holes and blanks; what looks like one character counts once. */
export function countChars(text: string): number {
  let count = 0
  for (const _ of replaceSpans(text, HOLES, '').replace(/\s/g, '')) count++
  return count
}

/** One line of a bulleted or numbered list. */
const BULLET_LINE = /^\s*(?:[-*•]\s|・|\d+[.)．]\s)/

export function isBullet(line: string): boolean {
  return BULLET_LINE.test(line)
}

export function withoutBullet(line: string): string {
  return line.replace(BULLET_LINE, '')
}

function replaceSpans(text: string, spans: Span[], replacement: string): string {
  const kept: string[] = []
  const opens = new RegExp(`[${spans.map(({ open }) => `\\${open}`).join('')}]`, 'g')
  /** Where the next end of each kind stands, looked for once and not for each beginning. */
  const ends = new Map<Span, number>()
  let from = 0
  for (let found = opens.exec(text); found; found = opens.exec(text)) {
    const span = spans.find(({ open }) => open === found?.[0])!
    let end = ends.get(span) ?? 0
    if (end >= 0 && end <= found.index) end = text.indexOf(span.close, found.index + 1)
    ends.set(span, end)
    if (end < 0 || (span.unlessBefore && text[end + 1] === span.unlessBefore)) continue
    kept.push(text.slice(from, found.index), replacement)
    from = end + 1
    opens.lastIndex = from
  }
  return kept.join('') + text.slice(from)
}
