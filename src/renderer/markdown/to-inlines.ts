import { githubIssueUrl } from '../../shared/github/links'
import { bareAddressAt } from './bare-address'
import type { MarkdownInline, MarkdownOptions } from './markdown'

/** Where a part may begin. */
const OPENER = /`(?!`)|\*\*(?!\*)|\[|https?:\/\/|#/g
const CODE = /`([^`]+)`/y
const BOLD = /\*\*([^*]+)\*\*/y
const ADDRESS = /https?:\/\/[^\s)]+/y
const REF = /#([1-9][0-9]*)/y
const BEFORE_NO_REF = /[A-Za-z0-9_&#]/
const AFTER_NO_REF = /[A-Za-z0-9_]/

interface Found<Inline = MarkdownInline> {
  inline: Inline
  end: number
}

type LinkFound = Found<Extract<MarkdownInline, { kind: 'link' }>>

/**
 * The parts of one stretch of text. Strangers write it, so its time grows with its length and with
 * nothing else: no opener looks again at what an earlier one has looked at in vain.
 */
export function toInlines(text: string, options: MarkdownOptions = {}): MarkdownInline[] {
  if (text.search(OPENER) < 0) return [{ kind: 'text', text }]
  const inlines: MarkdownInline[] = []
  const readLink = linkReader(text)
  let plain = 0
  let from = 0
  for (;;) {
    OPENER.lastIndex = from
    const opener = OPENER.exec(text)
    if (!opener) break
    const found = readAt(opener.index, opener[0])
    if (!found) {
      from = opener.index + 1
      continue
    }
    if (opener.index > plain) inlines.push({ kind: 'text', text: text.slice(plain, opener.index) })
    inlines.push(found.inline)
    plain = found.end
    from = found.end
  }
  if (plain < text.length || inlines.length === 0) {
    inlines.push({ kind: 'text', text: text.slice(plain) })
  }
  return inlines

  function readAt(at: number, opener: string): Found | null {
    switch (opener) {
      case '`':
        return wrapped(CODE, 'code', at)
      case '**':
        return wrapped(BOLD, 'bold', at)
      case '[':
        return readLink(at)
      case '#':
        return options.refs ? readRef(text, at, options.refs) : null
      default: {
        const href = bareAddressAt(text, at)
        return href ? { inline: { kind: 'link', text: href, href }, end: at + href.length } : null
      }
    }
  }

  function wrapped(form: RegExp, kind: 'code' | 'bold', at: number): Found | null {
    const match = matchAt(form, text, at)
    if (!match?.[1]) return null
    return { inline: { kind, text: match[1] }, end: at + match[0].length }
  }
}

/**
 * Reads "[text](address)". Many openers can share one "]", so what follows it is read once and
 * remembered.
 */
function linkReader(text: string): (at: number) => Found | null {
  let close = -1
  let href: string | null = null
  return at => {
    // A picture that is a link, as the badges of a build are: it leads where the whole leads.
    const picture = text[at + 1] === '!' ? at + 2 : at + 1
    const shown = text[picture] === '[' ? readPlain(picture) : null
    const to = shown && text.startsWith('](', shown.end) ? shown.end + 2 : null
    const address = to === null ? undefined : matchAt(ADDRESS, text, to)?.[0]
    if (shown && to !== null && address && text[to + address.length] === ')') {
      return { inline: { ...shown.inline, href: address }, end: to + address.length + 1 }
    }
    return readPlain(at)
  }

  function readPlain(at: number): LinkFound | null {
    if (close <= at && close !== text.length) {
      const next = text.indexOf(']', at + 1)
      close = next < 0 ? text.length : next
      href = text[close + 1] === '(' ? (matchAt(ADDRESS, text, close + 2)?.[0] ?? null) : null
      if (href && text[close + 2 + href.length] !== ')') href = null
    }
    if (!href || close === at + 1) return null
    return {
      inline: { kind: 'link', text: text.slice(at + 1, close), href },
      end: close + 3 + href.length,
    }
  }
}

function readRef(
  text: string,
  at: number,
  refs: Exclude<MarkdownOptions['refs'], undefined | false>,
): Found | null {
  const digits = matchAt(REF, text, at)?.[1]
  if (!digits) return null
  const number = Number(digits)
  const end = at + 1 + digits.length
  if (!Number.isSafeInteger(number)) return null
  if (BEFORE_NO_REF.test(text.charAt(at - 1)) || AFTER_NO_REF.test(text.charAt(end))) return null
  if (refs === true) return { inline: { kind: 'ref', number }, end }
  const href = githubIssueUrl(refs.owner, refs.repo, number)
  return { inline: { kind: 'link', text: `#${digits}`, href }, end }
}

function matchAt(sticky: RegExp, text: string, at: number): RegExpExecArray | null {
  sticky.lastIndex = at
  return sticky.exec(text)
}
