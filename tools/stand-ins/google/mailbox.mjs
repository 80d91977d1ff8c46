import { addressesIn, allParts, headerOf, parseMail, readable } from './mime.mjs'

/** Labels that every mailbox has. */
const BUILT_IN = [
  ...['INBOX', 'UNREAD', 'STARRED', 'IMPORTANT', 'SENT', 'DRAFT', 'SPAM', 'TRASH'],
  ...['CATEGORY_PERSONAL', 'CATEGORY_UPDATES'],
]

/**
 * @typedef {object} Message
 * @property {string} id
 * @property {string} threadId
 * @property {string[]} labelIds
 * @property {string} snippet
 * @property {string} internalDate
 * @property {import('./mime.mjs').Part} payload
 */

/** One person's Gmail. What the person does there has a method here, as what the service answers. */
export class Mailbox {
  /** @type {Message[]} oldest first */
  messages = []
  /** @type {Map<string, string>} the message of each draft */
  draftMessages = new Map()
  labels = BUILT_IN.map(name => ({ id: name, name, type: 'system' }))
  /** What the company's administrator answers in place of a consent. @type {string | null} */
  refusal = null
  /** Boxes of the consent page that the person leaves unchecked. @type {string[]} */
  unchecked = []
  #count = 0

  /** @param {string} email */
  constructor(email) {
    this.email = email
  }

  #id(start = '18c2f') {
    this.#count++
    return `${start}${this.#count.toString(16).padStart(6, '0')}`
  }

  /**
   * A mail arrives. Without a thread it goes to the one of the mail that it answers.
   * @param {string | Buffer} source
   * @param {{ labels?: string[], threadId?: string }} [options]
   */
  receive(source, { labels = ['INBOX', 'UNREAD'], threadId } = {}) {
    const payload = parseMail(Buffer.from(source))
    const answered = headerOf(payload.headers, 'in-reply-to')
    const before = this.messages.find(
      message => answered && headerOf(message.payload.headers, 'message-id') === answered,
    )
    const id = this.#id()
    const message = {
      id,
      threadId: threadId ?? before?.threadId ?? id,
      labelIds: [...labels],
      snippet: snippetOf(payload),
      internalDate: `${Date.now()}`,
      payload,
    }
    this.messages.push(message)
    return message
  }

  /** @param {string} name */
  addLabel(name) {
    const label = { id: `Label_${this.labels.length}`, name, type: 'user' }
    this.labels.push(label)
    return label
  }

  /** @param {Buffer} source @param {string} [threadId] */
  addDraft(source, threadId) {
    const id = this.#id('r-')
    this.draftMessages.set(id, this.receive(source, { labels: ['DRAFT'], threadId }).id)
    return id
  }

  /** @param {string} id */
  draft(id) {
    return this.messages.find(message => message.id === this.draftMessages.get(id))
  }

  /** The person writes something else into a draft. @param {string} id @param {string} source */
  editDraft(id, source) {
    const message = this.draft(id)
    if (message) message.payload = parseMail(Buffer.from(source))
  }

  /** @param {string} id */
  deleteDraft(id) {
    const gone = this.draft(id)
    this.messages = this.messages.filter(message => message !== gone)
    return this.draftMessages.delete(id)
  }

  /** @param {string} id */
  sendDraft(id) {
    const draft = this.draft(id)
    if (!draft) return null
    this.deleteDraft(id)
    const sent = { ...draft, id: this.#id(), labelIds: ['SENT'] }
    this.messages.push(sent)
    return sent
  }

  /** What went out, as whoever gets it reads it. */
  sent() {
    return this.messages.filter(({ labelIds }) => labelIds.includes('SENT')).map(readMail)
  }

  /** The drafts as the person reads them. */
  drafts() {
    return [...this.draftMessages.keys()].map(id => ({ id, ...readMail(this.draft(id)) }))
  }

  /** Newest first. @param {string} query */
  search(query) {
    const wanted = [...query.matchAll(/(?:(\w+):)?(?:"([^"]*)"|(\S+))/g)]
    const newest = new Map()
    for (const message of this.messages) {
      if (message.labelIds.some(label => label === 'SPAM' || label === 'TRASH')) continue
      if (!wanted.every(([, key, quoted, word]) => this.#matches(message, key, quoted ?? word))) {
        continue
      }
      newest.delete(message.threadId)
      newest.set(message.threadId, message.snippet)
    }
    return [...newest].reverse().map(([id, snippet]) => ({ id, snippet }))
  }

  /** @param {Message} message @param {string | undefined} key @param {string} word */
  #matches(message, key, word) {
    const sought = word.toLowerCase()
    const mail = readMail(message)
    const has = text => text.toLowerCase().includes(sought)
    if (key === 'is') return message.labelIds.includes(word.toUpperCase())
    if (key === 'in' || key === 'label') {
      return this.labels.some(
        ({ id, name }) => name.toLowerCase() === sought && message.labelIds.includes(id),
      )
    }
    if (key === 'from' || key === 'to' || key === 'subject') return has(mail[key])
    return [mail.from, mail.to, mail.subject, mail.text].some(has)
  }

  /** @param {string} threadId */
  thread(threadId) {
    return this.messages.filter(message => message.threadId === threadId)
  }
}

/** @param {Message | undefined} message */
function readMail(message) {
  const { headers = [], ...payload } = message?.payload ?? {}
  const header = name => readable(headerOf(headers, name))
  const text = allParts({ headers, ...payload }).find(part => part.mimeType === 'text/plain')
  return {
    threadId: message?.threadId,
    from: header('from'),
    to: header('to'),
    recipients: [...addressesIn(headerOf(headers, 'to')), ...addressesIn(headerOf(headers, 'cc'))],
    cc: header('cc'),
    subject: header('subject'),
    inReplyTo: header('in-reply-to'),
    references: header('references'),
    text: Buffer.from(text?.body?.data ?? '', 'base64url').toString(),
  }
}

/** Escaped, as the service hands it out. @param {import('./mime.mjs').Part} payload */
function snippetOf(payload) {
  const text = allParts(payload).find(part => part.mimeType === 'text/plain')
  return Buffer.from(text?.body.data ?? '', 'base64url')
    .toString()
    .replace(/\s+/g, ' ')
    .slice(0, 120)
    .replace(/&/g, '&amp;')
    .replace(/</g, '&lt;')
    .replace(/'/g, '&#39;')
}
