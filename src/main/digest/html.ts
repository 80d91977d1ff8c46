// Just enough of HTML for pages that a model writes. All of it reads a text only once: however broken
// a page is, its length alone decides how long that takes.

type HtmlPiece =
  | { kind: 'text'; text: string }
  /** `attributes` as they are written. */
  | { kind: 'open'; name: string; attributes: string }
  | { kind: 'close'; name: string }

const NAME = /\/?[a-z][^\s/>]*/iy
const ATTRIBUTE = /([^\s=/"'>]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+)))?/g

/** Comments and declarations are left out. A "<" that begins nothing is text. */
export function* htmlPieces(html: string): Generator<HtmlPiece> {
  const lasts = new Map(['"', "'", '-->'].map(mark => [mark, html.lastIndexOf(mark)]))
  /** Behind the next one, or -1; asking again for what never comes costs nothing. */
  const behind = (mark: string, from: number) =>
    from > lasts.get(mark)! ? -1 : html.indexOf(mark, from) + mark.length

  const tagEnd = (from: number) => {
    let isValue = false
    for (let at = from; at < html.length; at++) {
      const char = html[at]!
      if (char === '>') return at + 1
      if (isValue && (char === '"' || char === "'")) {
        const end = behind(char, at + 1)
        if (end > 0) at = end - 1
      }
      if (char === '=') isValue = true
      else if (char > ' ') isValue = false
    }
    return -1
  }
  const noteEnd = (from: number) => {
    const end = html.startsWith('<!--', from) ? behind('-->', from + 4) : -1
    return end > 0 ? end : html.indexOf('>', from) + 1 || -1
  }

  let from = 0
  for (let at = html.indexOf('<'); at >= 0; at = html.indexOf('<', at)) {
    NAME.lastIndex = at + 1
    const [name] = NAME.exec(html) ?? []
    const isNote = name === undefined && '!?/'.includes(html[at + 1] ?? ' ')
    if (name === undefined && !isNote) {
      at++
      continue
    }
    const end = name === undefined ? noteEnd(at) : tagEnd(at + 1 + name.length)
    // Then no later one ends either.
    if (end < 0) break
    if (at > from) yield { kind: 'text', text: html.slice(from, at) }
    if (name?.startsWith('/')) yield { kind: 'close', name: name.slice(1).toLowerCase() }
    else if (name !== undefined) {
      const attributes = html.slice(at + 1 + name.length, end - 1)
      yield { kind: 'open', name: name.toLowerCase(), attributes }
    }
    from = end
    at = end
  }
  if (from < html.length) yield { kind: 'text', text: html.slice(from) }
}

/** Names in lower case, values as they are written. */
export function* attributesOf(attributes: string): Generator<[name: string, value: string]> {
  for (const [, name = '', double, single, bare] of attributes.matchAll(ATTRIBUTE)) {
    yield [name.toLowerCase(), double ?? single ?? bare ?? '']
  }
}

export function classesOf(attributes: string): string[] {
  for (const [name, value] of attributesOf(attributes)) {
    if (name === 'class') return value.split(/\s+/)
  }
  return []
}

export function escapeHtml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&#39;')
}

/** Undoes `escapeHtml`. */
export function decodeHtml(text: string): string {
  return text
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'")
    .replaceAll('&amp;', '&')
}

/** What is kept of a text. A hidden element goes with its content, but only once it is closed. */
export class KeptText {
  private readonly pieces: string[] = []
  private readonly hidden = new Map<string, number>()

  add(text: string): void {
    this.pieces.push(text)
  }

  hide(name: string): void {
    if (!this.hidden.has(name)) this.hidden.set(name, this.pieces.length)
  }

  close(name: string): void {
    const from = this.hidden.get(name)
    if (from === undefined) return
    this.pieces.length = from
    for (const [other, at] of this.hidden) if (at >= from) this.hidden.delete(other)
  }

  toString(): string {
    return this.pieces.join('')
  }
}
