import { asList, asNumber, asRecord, asText } from '../read'

/** One part of a mail, without the parts in it. */
export interface MailPart {
  /** Empty when the part doesn't say. */
  mimeType: string
  /** Empty unless the part is a file. */
  filename: string
  headers: { name: string; value: string }[]
  size: number
  /** Base64url. */
  data: string
}

export interface MailMessage {
  id: string
  threadId: string
  labelIds: string[]
  snippet: string
  payload: unknown
}

export interface MailThread {
  id: string
  snippet: string
  /** Oldest first. */
  messages: MailMessage[]
}

export function readMessage(value: unknown): MailMessage {
  const { id, threadId, labelIds, snippet, payload } = asRecord(value)
  return {
    id: asText(id),
    threadId: asText(threadId),
    labelIds: asList(labelIds).map(asText),
    snippet: asText(snippet),
    payload,
  }
}

export function readThread(value: unknown): MailThread {
  const { id, snippet, messages } = asRecord(value)
  return { id: asText(id), snippet: asText(snippet), messages: asList(messages).map(readMessage) }
}

/**
 * The part, then each part in it, depth first. A stranger decides how deep that is. `inFile`: it belongs
 * to a mail that is attached. `choice` is the same for parts of which a reader sees one: text and HTML.
 */
export function walk(
  payload: unknown,
  visit: (part: MailPart, inFile: boolean, choice: unknown) => void,
): void {
  const waiting = [{ value: payload, inFile: false, choice: null as unknown }]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { value, inFile, choice } = next
    const part = readPart(value)
    visit(part, inFile, choice ?? part)
    const type = part.mimeType.toLowerCase()
    const within = {
      inFile: inFile || part.filename !== '' || type === 'message/rfc822',
      choice: choice ?? (type === 'multipart/alternative' ? part : null),
    }
    for (const inner of asList(asRecord(value).parts).toReversed()) {
      waiting.push({ value: inner, ...within })
    }
  }
}

export function readPart(value: unknown): MailPart {
  const { mimeType, filename, headers, body } = asRecord(value)
  const { size, data } = asRecord(body)
  return {
    mimeType: asText(mimeType),
    filename: asText(filename),
    headers: asList(headers).map(header => {
      const { name, value } = asRecord(header)
      return { name: asText(name), value: asText(value) }
    }),
    size: asNumber(size) ?? 0,
    data: asText(data),
  }
}

/** As it came; empty when there is none. */
export function rawHeaderOf({ headers }: MailPart, name: string): string {
  const wanted = name.toLowerCase()
  return headers.find(header => header.name.toLowerCase() === wanted)?.value ?? ''
}
