import { onOneLine } from '../outside-text'
import { type MailPart, rawHeaderOf } from './gmail-message'

const PLAIN_UTF8 = ['', 'utf-8', 'utf8', 'us-ascii']
const ESCAPE = 0x1b
/** Names that mail programs write, and decoders don't know. */
const OTHER_NAMES = new Map([
  ['cp932', 'shift_jis'],
  ['cp51932', 'euc-jp'],
  ['iso-2022-jp-ms', 'iso-2022-jp'],
  ['cp50220', 'iso-2022-jp'],
  ['cp50221', 'iso-2022-jp'],
  ['cp50222', 'iso-2022-jp'],
])

/** The text of a body. Gmail converts some mails itself, and leaves the name of the former charset. */
export function decode(data: string, charset: string | null): string {
  return textOf(bytesOf(data.replace(/-/g, '+').replace(/_/g, '/')), charset)
}

function textOf(bytes: Uint8Array, charset: string | null): string {
  const name = knownName(charset ?? '')
  const utf8 = new TextDecoder()
  const declared = PLAIN_UTF8.includes(name) ? null : decoderOf(name)
  if (!declared) return utf8.decode(bytes)
  // Its text is always valid UTF-8, too: only the escapes tell.
  if (name.startsWith('iso-2022')) return (bytes.includes(ESCAPE) ? declared : utf8).decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return declared.decode(bytes)
  }
}

function knownName(charset: string): string {
  const name = charset.trim().toLowerCase()
  return OTHER_NAMES.get(name) ?? name
}

/** Null for a charset that nobody here knows. */
function decoderOf(name: string): InstanceType<typeof TextDecoder> | null {
  try {
    return new TextDecoder(name)
  } catch {
    return null
  }
}

function bytesOf(base64: string): Uint8Array {
  return charactersToBytes(atob(base64))
}

function charactersToBytes(text: string): Uint8Array {
  const bytes = new Uint8Array(text.length)
  // Mails can be large, and `Uint8Array.from` takes many times as long.
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  return bytes
}

export function charsetOf(part: MailPart): string | null {
  return /charset\s*=\s*"?([^"; \t]+)/i.exec(rawHeaderOf(part, 'Content-Type'))?.[1] ?? null
}

const WORD = /=\?([^?\s]+)\?([bq])\?([^?]*)\?=/gi
const WORDS = new RegExp(`${WORD.source}(?:\\s*${WORD.source})*`, 'gi')

/** A header as its reader sees it. What can't be decoded stays as it was written. */
export function decodeHeader(value: string): string {
  return value.replace(WORDS, readWords)
}

/** Some programs cut in the middle of a character, so that the next word has the rest of it. */
function readWords(words: string): string {
  const texts: string[] = []
  let name = ''
  let decoder: ReturnType<typeof decoderOf> = null
  for (const [word, charset = '', kind = '', text = ''] of words.matchAll(WORD)) {
    const next = knownName(charset)
    // With escapes each word is whole: one that follows another would be an error.
    if (next !== name || next.startsWith('iso-2022')) {
      texts.push(decoder?.decode() ?? '')
      name = next
      decoder = decoderOf(name)
    }
    const bytes = kind.toLowerCase() === 'b' ? bytesOrNull(text) : quotedBytesOf(text)
    texts.push(bytes && decoder ? decoder.decode(bytes, { stream: true }) : word)
  }
  return texts.join('') + (decoder?.decode() ?? '')
}

function bytesOrNull(base64: string): Uint8Array | null {
  try {
    return bytesOf(base64)
  } catch {
    return null
  }
}

function quotedBytesOf(text: string): Uint8Array {
  const plain = text
    .replace(/_/g, ' ')
    .replace(/=([0-9a-f]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16)))
  return charactersToBytes(plain)
}

/** On one line and in its own order: a name can't show another address than the one behind it. */
export function headerOf(part: MailPart, name: string): string {
  return onOneLine(decodeHeader(rawHeaderOf(part, name)))
}
