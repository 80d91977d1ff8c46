import { t } from '../i18n'
import { groupDigits } from '../numbers'
import { onOneLine, seenText } from '../outside-text'
import type { MailDraftCard } from '../session/events'
import { isSamePeople } from './addresses'
import { charsetOf, decode, headerOf } from './decode'
import { type MailMessage, type MailPart, readPart, walk } from './gmail-message'
import { htmlToText } from './html-to-text'

/** The text of a mail as its reader sees it, and a line for each of its files. */
export function bodyOf({ payload }: Pick<MailMessage, 'payload'>): {
  text: string
  attachments: string[]
} {
  const { own, attached, files } = partsOf(payload)
  // The words of an attached mail only stand in for those of a mail that has none.
  const text = wordsOf(own) || wordsOf(attached)
  return { text: text.replace(/\r\n/g, '\n'), attachments: files.map(attachmentLine) }
}

/** What the person is asked to send. They read all of it, so nothing is folded or cut. */
export function draftContent(
  message: Pick<MailMessage, 'payload'>,
): Omit<MailDraftCard, 'draftId' | 'account'> {
  const head = readPart(message.payload)
  return {
    from: headerOf(head, 'From'),
    replyTo: otherReplyTo(head),
    to: headerOf(head, 'To'),
    cc: headerOf(head, 'Cc'),
    bcc: headerOf(head, 'Bcc'),
    subject: headerOf(head, 'Subject'),
    body: bodyOf(message).text.trim(),
    attachments: partsOf(message.payload).files.map(({ filename }) => onOneLine(filename)),
  }
}

/** Where answers go, when that isn't the sender. */
export function otherReplyTo(head: MailPart): string {
  const from = headerOf(head, 'From')
  const replyTo = headerOf(head, 'Reply-To')
  return isSamePeople(replyTo || from, from) ? '' : replyTo
}

interface Texts {
  plain: MailPart[]
  html: MailPart[]
}

/** A picture between the lines, or a list's footer, parts a mail into several texts. */
function wordsOf(choices: Map<unknown, Texts>): string {
  return [...choices.values()].map(chosenWords).filter(Boolean).join('\n')
}

/** Many senders put an empty text beside the HTML that holds all their words. */
function chosenWords({ plain, html }: Texts): string {
  return joinWords(plain.map(textOf)) || joinWords(html.map(part => htmlToText(textOf(part))))
}

function joinWords(texts: string[]): string {
  return texts.filter(text => seenText(text).trim() !== '').join('\n')
}

function partsOf(payload: unknown) {
  const own = new Map<unknown, Texts>()
  const attached = new Map<unknown, Texts>()
  const files: MailPart[] = []
  walk(payload, (part, inFile, choice) => {
    const choices = inFile ? attached : own
    const texts = choices.get(choice) ?? { plain: [], html: [] }
    const type = part.mimeType.toLowerCase()
    if (part.filename !== '') files.push(part)
    else if (part.data === '') return
    else if (type === 'text/plain') texts.plain.push(part)
    else if (type === 'text/html') texts.html.push(part)
    choices.set(choice, texts)
  })
  return { own, attached, files }
}

function textOf(part: MailPart): string {
  return decode(part.data, charsetOf(part))
}

function attachmentLine({ filename, mimeType, size }: MailPart): string {
  const kilobytes = Math.max(1, Math.round(size / 1024))
  return t.mail.read.attachment(
    onOneLine(filename),
    onOneLine(mimeType) || '?',
    `${groupDigits(kilobytes)}KB`,
  )
}

const ATTRIBUTION = /^(?:On .+wrote:|\d{4}年\d{1,2}月\d{1,2}日.*:)$/
/** Mail programs break a long one into so many lines. */
const ATTRIBUTION_LINES = 3
/** Empty lines below it. More of them would be looked through again at each quotation. */
const ATTRIBUTION_GAP = 3
const TIME = /\d:\d\d/

/**
 * Earlier mails of a thread stand in it themselves. An answer may stand above, between or below what it
 * quotes. `omitted`: how many lines went.
 */
export function trimQuoted(body: string): { text: string; omitted: number } {
  const lines = body.split('\n')
  const kept: string[] = []
  let inQuote = false
  for (const line of lines) {
    const isQuoted = line.startsWith('>')
    if (isQuoted && !inQuote) dropAttribution(kept)
    if (!isQuoted) kept.push(line)
    inQuote = isQuoted
  }
  return { text: kept.join('\n').trim(), omitted: lines.length - kept.length }
}

/** Takes the line that begins a quotation from the end of what stands above it. */
function dropAttribution(above: string[]): void {
  let end = above.length
  for (let gap = 0; gap < ATTRIBUTION_GAP && above[end - 1]?.trim() === ''; gap++) end--
  for (let count = 1; count <= Math.min(ATTRIBUTION_LINES, end); count++) {
    const words = above.slice(end - count, end).map(line => line.trim())
    const line = words.join(' ')
    // "On Monday I was ill." above "Ken wrote:" is no such line.
    if (!ATTRIBUTION.test(line) || (count > 1 && !TIME.test(line))) continue
    above.length = end - count
    return
  }
}
