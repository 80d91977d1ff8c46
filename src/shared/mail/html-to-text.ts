// Strangers write this text, and one thread serves all sessions: whatever it holds, each step reads it
// once. A pattern that looks for the end of a tag from every "<" would read it again and again.

const ENTITIES = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', ' '],
  ['hellip', '…'],
  ['mdash', '—'],
  ['ndash', '–'],
])

/** What isn't known stays as it was written. */
export function decodeEntities(text: string): string {
  return text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|([a-z]+));/gi, (whole, hex, decimal, name) => {
    if (name) return ENTITIES.get(name.toLowerCase()) ?? whole
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })
}

interface Ending {
  from: number
  to: number
}

/** Finds where elements end. The same place is looked for once, however many open before it. */
function endings(html: string): (name: string, after: number) => Ending | null {
  const known = new Map<string, Ending | null>()
  const patterns = new Map([['!--', /-->/g]])
  return (name, after) => {
    const last = known.get(name)
    if (last === null || (last && last.from >= after)) return last
    const closing = patterns.get(name) ?? new RegExp(`</${name}\\s*>`, 'gi')
    patterns.set(name, closing)
    closing.lastIndex = after
    const found = closing.exec(html)
    const ending = found && { from: found.index, to: closing.lastIndex }
    known.set(name, ending)
    return ending
  }
}

/**
 * Writes something in the place of whole elements. `opening` has their name in its first group. Null
 * leaves an element as it is.
 */
function replaceElements(
  html: string,
  opening: RegExp,
  write: (tag: string, inner: string) => string | null,
): string {
  const endingOf = endings(html)
  const pieces: string[] = []
  let kept = 0
  for (let found = opening.exec(html); found; found = opening.exec(html)) {
    const name = found[1]?.toLowerCase() ?? ''
    const inner = name === '!--' ? opening.lastIndex : html.indexOf('>', opening.lastIndex) + 1
    // No tag ends after this place.
    if (inner === 0) break
    opening.lastIndex = inner
    const ending = endingOf(name, inner)
    const text = ending && write(html.slice(found.index, inner), html.slice(inner, ending.from))
    if (text === null) continue
    pieces.push(html.slice(kept, found.index), text)
    kept = opening.lastIndex = ending?.to ?? inner
  }
  return pieces.join('') + html.slice(kept)
}

function dropUnseen(html: string): string {
  return replaceElements(html, /<(!--|(?:script|style|head)\b)/gi, () => '')
}

const HREF = /\shref\s*=\s*(?:"([^"]*)"|'([^']*)')/i

function writeLinks(html: string): string {
  return replaceElements(html, /<(a)\s/gi, (tag, inner) => {
    const href = HREF.exec(tag)
    if (!href) return null
    const address = href[1] ?? href[2] ?? ''
    const words = stripTags(inner).trim()
    return words !== '' && words !== address ? `${words}（${address}）` : address
  })
}

const BREAKS = /<(?:br|\/(?:p|div|li|tr|h[1-6]|blockquote))\b[^>]*>/gi
/** A "<" between words or numbers is text. */
const TAGS = /<[a-z/!?][^>]*>/gi

/** Up to the last ">" every tag ends, so that no pattern looks for an end in vain. */
function replaceTags(html: string, tags: RegExp, text: string): string {
  const end = html.lastIndexOf('>') + 1
  return html.slice(0, end).replace(tags, text) + html.slice(end)
}

export function stripTags(html: string): string {
  return replaceTags(html, TAGS, '')
}

/** Where a cell of a table begins, with the end of the one before it. */
const CELLS = /(?:<\/t[dh]\s*>\s*)?<t[dh]\b[^>]*>/gi

/** "2" and "200 yen" side by side would be another price. From here on only they have tabs. */
function markCells(html: string): string {
  return replaceTags(html.replaceAll('\t', ' '), CELLS, '\t')
}

/** What a reader sees of it, with the addresses of its links. */
export function htmlToText(html: string): string {
  const marked = writeLinks(markCells(dropUnseen(html)))
  return decodeEntities(stripTags(replaceTags(marked, BREAKS, '\n')))
    .split('\n')
    .map(line => line.trim().replace(/[ \t]+/g, gap => (gap.includes('\t') ? ' | ' : ' ')))
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
