import { t } from '../i18n'
import { isWorkspaceHost, WEB_CLIENT_HOST } from './slack-hosts'

/** A link to a conversation that the application can read from another application. */
export interface ReadableLink {
  /** The key of the reader that takes it. */
  reader: string
  /** The link, always as https. */
  href: string
}

/** The first one that takes a link reads it. */
const READERS: { reader: string; hrefOf(url: URL): string | null }[] = [
  { reader: 'slack', hrefOf: slackHref },
]

/**
 * Only ASCII: Japanese goes on right behind a link. Quotes and brackets stand around links, and no
 * link to a conversation holds one.
 */
const URL_IN_TEXT = /https?:\/\/[^\s<>"'`()\u0080-\uffff]+/g

/** In the order of the text, each once. */
export function readableLinks(text: string): ReadableLink[] {
  const found = new Map<string, ReadableLink>()
  for (const [match] of text.matchAll(URL_IN_TEXT)) {
    const link = withoutStops(match)
    if (!URL.canParse(link)) continue
    const url = new URL(link)
    for (const { reader, hrefOf } of READERS) {
      const href = hrefOf(url)
      if (href === null) continue
      if (!found.has(href)) found.set(href, { reader, href })
      break
    }
  }
  return [...found.values()]
}

/** `body` is about to be written to `claude`, `text` is the part of it that the person wrote. */
export function withReadingNote(body: string, text: string): string {
  const links = readableLinks(text).map(({ href }) => href)
  return links.length === 0 ? body : `${body}\n\n${t.prompt.readingNote(links)}`
}

function slackHref(url: URL): string | null {
  const { hostname, pathname } = url
  const readable =
    hostname === WEB_CLIENT_HOST
      ? /^\/client\/[A-Z0-9]+\/[A-Z0-9]+/.test(pathname)
      : isWorkspaceHost(hostname) && /^\/(archives|messages)\/[A-Z0-9]+(\/|$)/.test(pathname)
  if (!readable) return null
  return quotable(url.href.replace(/^http:/, 'https:'))
}

/** Links stand between single quotes in the commands that sessions are told to run. */
function quotable(href: string): string | null {
  return href.includes("'") ? null : href
}

/**
 * A sentence goes on or ends behind a link, and no link to a conversation ends like that. From the
 * end, as a pattern would try every stop anew.
 */
function withoutStops(link: string): string {
  let end = link.length
  while ('.,?!;:'.includes(link[end - 1] ?? ' ')) end--
  return link.slice(0, end)
}
