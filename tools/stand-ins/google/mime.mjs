/**
 * Reads mails the way a mail program does. Vantrel's own reading and writing is tried against it, so
 * it shares nothing with them.
 * @typedef {{ name: string, value: string }} Header
 * @typedef {object} Part
 * @property {string} partId
 * @property {string} mimeType
 * @property {string} filename
 * @property {Header[]} headers
 * @property {{ size: number, data?: string }} body
 * @property {Part[]} [parts]
 */

/**
 * One mail, or one part of it, as Gmail hands it out: bodies decoded to bytes, headers as they came.
 * @param {Buffer} source
 * @returns {Part}
 */
export function parseMail(source, partId = '') {
  const text = source.toString('latin1')
  const gap = /\r?\n\r?\n/.exec(text)
  const head = gap ? text.slice(0, gap.index) : text
  const body = gap ? text.slice(gap.index + gap[0].length) : ''
  const headers = readHeaders(Buffer.from(head, 'latin1').toString('utf8'))
  const type = headerOf(headers, 'content-type') || 'text/plain'
  const part = {
    partId,
    mimeType: type.split(';')[0].trim().toLowerCase(),
    filename:
      parameter(headerOf(headers, 'content-disposition'), 'filename') || parameter(type, 'name'),
    headers,
  }
  const boundary = parameter(type, 'boundary')
  if (part.mimeType.startsWith('multipart/') && boundary) {
    const pieces = text.slice(head.length).split(new RegExp(`\\r?\\n--${literal(boundary)}`))
    const inner = pieces.slice(1).filter(piece => !piece.startsWith('--'))
    const parts = inner.map((piece, index) =>
      parseMail(
        Buffer.from(piece.replace(/^[ \t]*\r?\n/, ''), 'latin1'),
        [partId, index].filter(id => id !== '').join('.'),
      ),
    )
    return { ...part, body: { size: 0 }, parts }
  }
  const bytes = transferred(body, headerOf(headers, 'content-transfer-encoding').toLowerCase())
  return { ...part, body: { size: bytes.length, data: bytes.toString('base64url') } }
}

/** @param {string} head */
function readHeaders(head) {
  return head
    .replace(/\r?\n[ \t]+/g, ' ')
    .split(/\r?\n/)
    .flatMap(line => {
      const colon = line.indexOf(':')
      return colon > 0 ? [{ name: line.slice(0, colon), value: line.slice(colon + 1).trim() }] : []
    })
}

/** @param {Header[]} headers @param {string} name */
export function headerOf(headers, name) {
  return headers.find(header => header.name.toLowerCase() === name.toLowerCase())?.value ?? ''
}

/** @param {string} value @param {string} name */
function parameter(value, name) {
  const found = new RegExp(`;\\s*${name}=(?:"([^"]*)"|([^;\\s]*))`, 'i').exec(value)
  return found?.[1] ?? found?.[2] ?? ''
}

/** @param {string} body @param {string} encoding */
function transferred(body, encoding) {
  if (encoding === 'base64') return Buffer.from(body, 'base64')
  if (encoding !== 'quoted-printable') return Buffer.from(body, 'latin1')
  const whole = body.replace(/=[ \t]*\r?\n/g, '')
  return Buffer.from(
    whole.replace(/=([0-9A-F]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16))),
    'latin1',
  )
}

/**
 * A header as a person reads it.
 * @param {string} value
 */
export function readable(value) {
  return value
    .replace(/\?=\s+=\?/g, '?==?')
    .replace(/=\?([^?]+)\?([bq])\?([^?]*)\?=/gi, (_, charset, kind, text) => {
      const bytes =
        kind.toLowerCase() === 'b'
          ? Buffer.from(text, 'base64')
          : transferred(text.replace(/_/g, ' '), 'quoted-printable')
      return new TextDecoder(charset).decode(bytes)
    })
}

/**
 * The addresses of a list, without the names before them. A comma inside quotes ends none.
 * @param {string} list
 */
export function addressesIn(list) {
  const addresses = []
  let [quoted, piece] = [false, '']
  for (const character of `${list},`) {
    if (character === '"') quoted = !quoted
    if (character !== ',' || quoted) {
      piece += character
      continue
    }
    const address = /<([^>]*)>\s*$/.exec(piece)?.[1] ?? piece.trim()
    if (address) addresses.push(address)
    piece = ''
  }
  return addresses
}

/** @param {Part} part @returns {Part[]} */
export function allParts(part) {
  return [part, ...(part.parts ?? []).flatMap(allParts)]
}

/** @param {string} text */
function literal(text) {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
}
