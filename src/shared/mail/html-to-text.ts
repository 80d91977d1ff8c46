// Strangers write this text, and one thread serves all sessions: whatever it holds, each step reads it
// once. A pattern that looks for the end of a tag from every "<" would read it again and again.

const ENTITIES: Record<string, string> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: ' ',
  hellip: '…',
  mdash: '—',
  ndash: '–',
}

/** What isn't known stays as it was written. */
export function decodeEntities(text: string): string {
  return text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|([a-z]+));/gi, (whole, hex, decimal, name) => {
    if (name) return ENTITIES[name.toLowerCase()] ?? whole
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })
}

interface Tag {
  /** In lower case; "!--" begins a comment. */
  name: string
  closing: boolean
  from: number
  /** After its ">". */
  to: number
}

/** Answers the next tag after a place; null when none ends after it. */
function tagsOf(html: string): (after: number) => Tag | null {
  // A "<" between words or numbers is text.
  const opening = /<(\/?)(!--|[a-z][a-z0-9]*|[!?/])/gi
  return after => {
    opening.lastIndex = after
    const found = opening.exec(html)
    const end = found ? html.indexOf('>', opening.lastIndex) : -1
    if (!found || end < 0) return null
    const [, slash, name = ''] = found
    return { name: name.toLowerCase(), closing: slash !== '', from: found.index, to: end + 1 }
  }
}

/**
 * Puts something in the place of tags. `write` answers what, and how far it stands for the text; null
 * leaves the tag.
 */
function replaceTags(
  html: string,
  write: (tag: Tag) => { text: string; to: number } | null,
): string {
  const pieces: string[] = []
  const nextTag = tagsOf(html)
  let kept = 0
  let tag = nextTag(0)
  while (tag) {
    const written = write(tag)
    if (written) {
      pieces.push(html.slice(kept, tag.from), written.text)
      kept = written.to
    }
    tag = nextTag(written?.to ?? tag.to)
  }
  return pieces.join('') + html.slice(kept)
}

/** Where an element or comment ends. One that isn't closed is looked for once, not for each opening. */
function ends(html: string) {
  const missing = new Set<string>()
  return (name: string, after: number): { from: number; to: number } | null => {
    if (missing.has(name)) return null
    const closing = name === '!--' ? /-->/g : new RegExp(`</${name}\\s*>`, 'gi')
    closing.lastIndex = after
    const found = closing.exec(html)
    if (!found) missing.add(name)
    return found && { from: found.index, to: found.index + found[0].length }
  }
}

const UNSEEN = ['script', 'style', 'head', '!--']

function dropUnseen(html: string): string {
  const endOf = ends(html)
  return replaceTags(html, ({ name, closing, from, to }) => {
    if (closing || !UNSEEN.includes(name)) return null
    const end = endOf(name, name === '!--' ? from + 4 : to)
    return end && { text: '', to: end.to }
  })
}

const HREF = /\shref\s*=\s*(?:"([^"]*)"|'([^']*)')/i

function writeLinks(html: string): string {
  const endOf = ends(html)
  return replaceTags(html, ({ name, closing, from, to }) => {
    if (closing || name !== 'a') return null
    const href = HREF.exec(html.slice(from, to))
    const end = href && endOf('a', to)
    if (!end) return null
    const address = href[1] ?? href[2] ?? ''
    const words = stripTags(html.slice(to, end.from)).trim()
    const named = words !== '' && words !== address
    return { text: named ? `${words}（${address}）` : address, to: end.to }
  })
}

const BLOCKS = ['p', 'div', 'li', 'tr', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote']

function breakLines(html: string): string {
  return replaceTags(html, ({ name, closing, to }) => {
    const breaks = closing ? BLOCKS.includes(name) : name === 'br'
    return { text: breaks ? '\n' : '', to }
  })
}

export function stripTags(html: string): string {
  return replaceTags(html, ({ to }) => ({ text: '', to }))
}

/** What a reader sees of it, with the addresses of its links. */
export function htmlToText(html: string): string {
  return decodeEntities(breakLines(writeLinks(dropUnseen(html))))
    .split('\n')
    .map(line => line.replace(/[ \t]{2,}|\t/g, ' ').trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
