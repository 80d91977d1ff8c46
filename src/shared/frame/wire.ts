// What crosses between the page and the main process, as bytes on a socket. Plain data arrives
// as a structured clone would bring it: byte arrays stay byte arrays, undefined stays undefined.

export type Packet = string | Uint8Array

// No property of the application's data has this name; one that does is escaped.
const MARK = '\u0000'

const encoder = new TextEncoder()
const decoder = new TextDecoder()

/** Throws for what can't be cloned (functions, dates, maps), as the desktop's own calls do. */
export function encode(value: unknown): Packet {
  const blobs: Uint8Array[] = []
  const marked = mark(value, blobs)
  // The first character says whether the reader has to look for marks at all.
  if (blobs.length === 0) return (marked === value ? '0' : '1') + JSON.stringify(marked)

  const head = encoder.encode(JSON.stringify([marked, blobs.map(blob => blob.byteLength)]))
  const size = blobs.reduce((sum, blob) => sum + blob.byteLength, 4 + head.byteLength)
  const packet = new Uint8Array(size)
  new DataView(packet.buffer).setUint32(0, head.byteLength)
  packet.set(head, 4)
  let at = 4 + head.byteLength
  for (const blob of blobs) {
    packet.set(blob, at)
    at += blob.byteLength
  }
  return packet
}

/** Throws for a packet that `encode` didn't write. */
export function decode(packet: Packet): unknown {
  if (typeof packet === 'string') {
    const value: unknown = JSON.parse(packet.slice(1))
    return packet.startsWith('1') ? revive(value, []) : value
  }
  const size = new DataView(packet.buffer, packet.byteOffset, packet.byteLength).getUint32(0)
  const head = JSON.parse(decoder.decode(packet.subarray(4, 4 + size)))
  let at = 4 + size
  const blobs = (head[1] as number[]).map(length => {
    // A copy: what is kept of a small array must not hold the whole packet in memory.
    const blob = packet.slice(at, at + length)
    at += length
    return new Uint8Array(blob.buffer, blob.byteOffset, blob.byteLength)
  })
  return revive(head[0], blobs)
}

/** The value itself when JSON carries it as it stands, else a copy with marks. */
function mark(value: unknown, blobs: Uint8Array[]): unknown {
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return value
    case 'number':
      return Number.isFinite(value) ? value : { [MARK]: 'number', value: String(value) }
    case 'undefined':
      return { [MARK]: 'undefined' }
    case 'object':
      break
    default:
      throw new TypeError(`A ${typeof value} can't cross between the page and the main process`)
  }
  if (value === null) return null
  if (value instanceof Uint8Array) return { [MARK]: 'bytes', value: blobs.push(value) - 1 }
  if (value instanceof ArrayBuffer) {
    return { [MARK]: 'buffer', value: blobs.push(new Uint8Array(value)) - 1 }
  }
  if (Array.isArray(value)) return markArray(value, blobs)
  const kind = Object.prototype.toString.call(value)
  if (kind !== '[object Object]') {
    throw new TypeError(`${kind} can't cross between the page and the main process`)
  }
  return markObject(value as Record<string, unknown>, blobs)
}

function markArray(list: unknown[], blobs: Uint8Array[]): unknown[] {
  let copy: unknown[] | null = null
  for (let i = 0; i < list.length; i++) {
    const marked = mark(list[i], blobs)
    if (marked !== list[i]) {
      copy ??= list.slice()
      copy[i] = marked
    }
  }
  return copy ?? list
}

function markObject(object: Record<string, unknown>, blobs: Uint8Array[]): unknown {
  let copy: [string, unknown][] | null = null
  const keys = Object.keys(object)
  for (let i = 0; i < keys.length; i++) {
    const key = keys[i]!
    const marked = mark(object[key], blobs)
    if (marked !== object[key]) {
      copy ??= Object.entries(object)
      copy[i] = [key, marked]
    }
  }
  if (Object.hasOwn(object, MARK))
    return { [MARK]: 'entries', value: copy ?? Object.entries(object) }
  return copy ? Object.fromEntries(copy) : object
}

/** Changes the parsed value in place. */
function revive(value: unknown, blobs: Uint8Array[]): unknown {
  if (typeof value !== 'object' || value === null) return value
  const object = value as Record<string, unknown>
  if (!Array.isArray(value) && Object.hasOwn(object, MARK)) {
    switch (object[MARK]) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(object.value)
      case 'bytes':
        return blobs[object.value as number]
      case 'buffer':
        return blobs[object.value as number]?.buffer
      default:
        return Object.fromEntries(
          (object.value as [string, unknown][]).map(([key, entry]) => [key, revive(entry, blobs)]),
        )
    }
  }
  for (const key of Object.keys(object)) object[key] = revive(object[key], blobs)
  return value
}
