import { t } from '../i18n'
import { groupDigits } from '../numbers'
import type { MailDraftCard } from '../session/events'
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
  const { plain, html } = own.plain || own.html ? own : attached
  const text = plain ? textOf(plain) : html ? htmlToText(textOf(html)) : ''
  return { text: text.replace(/\r\n/g, '\n'), attachments: files.map(attachmentLine) }
}

/** What the person is asked to send. They read all of it, so nothing is folded or cut. */
export function draftContent(
  message: Pick<MailMessage, 'payload'>,
): Omit<MailDraftCard, 'draftId' | 'account'> {
  const head = readPart(message.payload)
  return {
    to: headerOf(head, 'To'),
    cc: headerOf(head, 'Cc'),
    bcc: headerOf(head, 'Bcc'),
    subject: headerOf(head, 'Subject'),
    body: bodyOf(message).text.trim(),
    attachments: partsOf(message.payload).files.map(({ filename }) => filename),
  }
}

interface Texts {
  plain?: MailPart
  html?: MailPart
}

function partsOf(payload: unknown) {
  const own: Texts = {}
  const attached: Texts = {}
  const files: MailPart[] = []
  walk(payload, (part, inFile) => {
    const texts = inFile ? attached : own
    const type = part.mimeType.toLowerCase()
    if (part.filename !== '') files.push(part)
    else if (part.data === '') return
    else if (type === 'text/plain') texts.plain ??= part
    else if (type === 'text/html') texts.html ??= part
  })
  return { own, attached, files }
}

function textOf(part: MailPart): string {
  return decode(part.data, charsetOf(part))
}

function attachmentLine({ filename, mimeType, size }: MailPart): string {
  const kilobytes = Math.max(1, Math.round(size / 1024))
  return t.mail.read.attachment(filename, mimeType || '?', `${groupDigits(kilobytes)}KB`)
}

const ATTRIBUTION = /^(?:On .+wrote:|\d{4}年\d{1,2}月\d{1,2}日.*:)$/

/** Earlier mails of a thread stand in it themselves. `omitted`: how many lines went. */
export function trimQuoted(body: string): { text: string; omitted: number } {
  const lines = body.split('\n')
  const lastQuoted = lines.findLastIndex(line => line.startsWith('>'))
  const head = lines.findIndex((line, at) => at < lastQuoted && ATTRIBUTION.test(line.trim()))
  const kept = lines.slice(0, head < 0 ? undefined : head).filter(line => !line.startsWith('>'))
  return { text: kept.join('\n').trim(), omitted: lines.length - kept.length }
}
