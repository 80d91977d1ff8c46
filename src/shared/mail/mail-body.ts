import { t } from '../i18n'
import { groupDigits } from '../numbers'
import { onOneLine, seenText } from '../outside-text'
import type { MailDraftCard } from '../session/events'
import { isSamePeople } from './addresses'
import { charsetOf, decode, headerOf } from './decode'
import { type MailMessage, type MailPart, readPart, walk } from './gmail-message'
import { htmlToText } from './html-to-text'
import { invitationText } from './invitation'

/** The text of a mail as its reader sees it, and a line for each of its files. */
export function bodyOf({ payload }: Pick<MailMessage, 'payload'>): {
  text: string
  attachments: string[]
} {
  const { own, attached, invitations, files } = partsOf(payload)
  // Whoever hands a mail on as a file writes little above it.
  const texts = [wordsOf(own), ...invitations.map(part => invitationText(textOf(part)))]
  const text = [...texts, wordsOf(attached)].filter(Boolean).join('\n\n')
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
  const invitations: MailPart[] = []
  const files: MailPart[] = []
  walk(payload, (part, inFile, choice) => {
    const choices = inFile ? attached : own
    const texts = choices.get(choice) ?? { plain: [], html: [] }
    const type = part.mimeType.toLowerCase()
    if (part.filename !== '') files.push(part)
    else if (part.data === '') return
    else if (type === 'text/plain') texts.plain.push(part)
    else if (type === 'text/html') texts.html.push(part)
    else if (type === 'text/calendar') invitations.push(part)
    choices.set(choice, texts)
  })
  return { own, attached, invitations, files }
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
