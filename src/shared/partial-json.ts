import { parseJson } from './read'

/** A text up to its closing quote (second group), or as far as it goes without half an escape. */
const STRING = String.raw`("(?:[^"\\\x00-\x1f]+|\\(?:["\\/bfnrt]|u[\dA-Fa-f]{4}))*)("?)`
const TOKEN = new RegExp(String.raw`${STRING}|[{}[\],:]|[^\s{}[\],:"]+`, 'g')

/**
 * What can be read of JSON that is still being written; undefined while nothing can. Text that isn't
 * finished is read as far as it goes, and a name without a value is left out.
 */
export function parsePartialJson(text: string): unknown {
  /** The open brackets' other halves, innermost first. */
  let closing = ''
  let before = ''
  let readable = { end: 0, closing }
  for (const { 0: token, 1: string, 2: quote, index } of text.matchAll(TOKEN)) {
    const isName = string !== undefined && closing.startsWith('}') && before !== ':'
    const isCut = quote === ''
    if (token === '{') closing = `}${closing}`
    else if (token === '[') closing = `]${closing}`
    else if (token === '}' || token === ']') closing = closing.slice(1)
    if (!isName && (isCut || '{}[]'.includes(token) || parseJson(token) !== undefined)) {
      readable = { end: index + token.length, closing: isCut ? `"${closing}` : closing }
    }
    if (isCut || closing === '') break
    before = token
  }
  return parseJson(text.slice(0, readable.end) + readable.closing)
}
