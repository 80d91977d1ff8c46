const BLANKS = /[ \t\n]*/y
const TITLE = /(?:"[^"\n]*"|'[^'\n]*')/y
const WEB = /^https?:\/\/[^/]/i
const SCHEME = /^[a-z][a-z0-9+.-]*:/i
/** What follows it is no link, as in "call[0](x)". */
const WORD = /[A-Za-z0-9_]/

/** As many brackets may be open in an address. */
const MAX_OPEN = 32
/** Behind so many characters nobody looks for the end of an address. */
const MAX_LENGTH = 4096

/**
 * Reads "(address "title")" behind a link's text. `href` is null for a file: nothing can open it here, and
 * its text is all there is to say. `before`: what stands in front of the link.
 */
export function linkGoalAt(
  text: string,
  at: number,
  before: string,
): { href: string | null; end: number } | null {
  if (text[at] !== '(') return null
  const start = behind(BLANKS, text, at + 1)
  const end = text[start] === '<' ? closingAngle(text, start) : addressEnd(text, start)
  if (end === null) return null
  const address = text[start] === '<' ? text.slice(start + 1, end - 1) : text.slice(start, end)
  const title = behind(BLANKS, text, end)
  const close = title > end ? behind(BLANKS, text, behind(TITLE, text, title)) : title
  if (text[close] !== ')') return null
  if (WEB.test(address)) return { href: address, end: close + 1 }
  const isFile = address !== '' && !SCHEME.test(address) && !WORD.test(before)
  return isFile ? { href: null, end: close + 1 } : null
}

function addressEnd(text: string, start: number): number | null {
  let open = 0
  const last = Math.min(text.length, start + MAX_LENGTH)
  for (let at = start; at < last; at++) {
    const sign = text[at]!
    if (sign <= ' ') return open === 0 ? at : null
    if (sign === '(' && ++open > MAX_OPEN) return null
    if (sign === ')' && --open < 0) return at
  }
  return null
}

function closingAngle(text: string, start: number): number | null {
  const last = Math.min(text.length, start + MAX_LENGTH)
  for (let at = start + 1; at < last; at++) {
    if (text[at] === '>') return at + 1
    if (text[at] === '\n' || text[at] === '<') return null
  }
  return null
}

function behind(form: RegExp, text: string, at: number): number {
  form.lastIndex = at
  return form.test(text) ? form.lastIndex : at
}
