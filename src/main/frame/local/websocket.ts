import { createHash } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'

const GUID = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11'
const MAX_MESSAGE = 512 * 1024 * 1024

const TEXT = 1
const BINARY = 2
const CLOSE = 8
const PING = 9
const PONG = 10

export interface SocketEvents {
  message(data: string | Uint8Array): void
  /** Once, however the socket ended. */
  closed(): void
}

/** The server's side of one WebSocket (RFC 6455), without extensions. */
export class WebSocketConnection {
  private chunks: Buffer[] = []
  private buffered = 0
  private needed = 2
  private fragments: Buffer[] = []
  private fragmentsSize = 0
  private fragmentsKind = 0
  private corked = false
  private open = true

  constructor(
    private readonly socket: Duplex,
    private readonly events: SocketEvents,
  ) {
    socket.on('data', (chunk: Buffer) => this.take(chunk))
    socket.on('error', () => socket.destroy())
    socket.on('end', () => socket.end())
    socket.on('close', () => {
      this.open = false
      events.closed()
    })
  }

  send(data: string | Uint8Array): void {
    if (typeof data === 'string') this.write(TEXT, Buffer.from(data))
    else this.write(BINARY, data)
  }

  close(code: number): void {
    if (!this.open) return
    const payload = Buffer.alloc(2)
    payload.writeUInt16BE(code)
    this.write(CLOSE, payload)
    this.open = false
    this.socket.end()
  }

  private write(kind: number, payload: Uint8Array): void {
    if (!this.open) return
    // Thousands of small messages a second go out in few writes.
    if (!this.corked) {
      this.corked = true
      this.socket.cork()
      process.nextTick(() => {
        this.corked = false
        this.socket.uncork()
      })
    }
    this.socket.write(header(kind, payload.byteLength))
    this.socket.write(payload)
  }

  private take(chunk: Buffer): void {
    this.chunks.push(chunk)
    this.buffered += chunk.length
    // A large message comes in many pieces: they are joined once, when it is whole.
    while (this.open && this.buffered >= this.needed) {
      const data = this.chunks.length === 1 ? this.chunks[0]! : Buffer.concat(this.chunks)
      const used = this.frame(data)
      this.chunks = used < data.length ? [data.subarray(used)] : []
      this.buffered = data.length - used
      if (used === 0) return
      this.needed = 2
    }
  }

  /** Reads one frame and answers its size; 0 when more is `needed`. */
  private frame(data: Buffer): number {
    const first = data[0]!
    const second = data[1]!
    // A browser always masks; whatever doesn't is none.
    if ((second & 0x80) === 0 || (first & 0x70) !== 0) return this.fail(1002)
    const short = second & 0x7f
    const lengthSize = short === 126 ? 2 : short === 127 ? 8 : 0
    const start = 2 + lengthSize + 4
    if (data.length < start) {
      this.needed = start
      return 0
    }
    const size =
      lengthSize === 0
        ? short
        : lengthSize === 2
          ? data.readUInt16BE(2)
          : Number(data.readBigUInt64BE(2))
    if (size + this.fragmentsSize > MAX_MESSAGE) return this.fail(1009)
    if (data.length < start + size) {
      this.needed = start + size
      return 0
    }
    const payload = unmask(data.subarray(start - 4, start), data.subarray(start, start + size))
    this.handle(first & 0x0f, (first & 0x80) !== 0, payload)
    return start + size
  }

  private handle(kind: number, last: boolean, payload: Buffer): void {
    if (kind === CLOSE) {
      this.close(1000)
      return
    }
    if (kind === PING) {
      this.write(PONG, payload)
      return
    }
    if (kind > BINARY) return
    if (kind !== 0) this.fragmentsKind = kind
    if (!last || this.fragments.length > 0) {
      this.fragments.push(payload)
      this.fragmentsSize += payload.length
      if (!last) return
      payload = Buffer.concat(this.fragments)
      this.fragments = []
      this.fragmentsSize = 0
    }
    this.events.message(this.fragmentsKind === TEXT ? payload.toString() : payload)
  }

  private fail(code: number): number {
    this.close(code)
    return 0
  }
}

/** Answers the upgrade request. The caller has checked who asks. */
export function acceptWebSocket(
  request: IncomingMessage,
  socket: Duplex,
  head: Buffer,
  events: SocketEvents,
): WebSocketConnection {
  if (head.length > 0) socket.unshift(head)
  const accept = createHash('sha1')
    .update(`${request.headers['sec-websocket-key']}${GUID}`)
    .digest('base64')
  const protocol = request.headers['sec-websocket-protocol']
  const lines = [
    'HTTP/1.1 101 Switching Protocols',
    'Upgrade: websocket',
    'Connection: Upgrade',
    `Sec-WebSocket-Accept: ${accept}`,
    // A browser that asked for one hangs up without it.
    ...(protocol ? [`Sec-WebSocket-Protocol: ${protocol}`] : []),
  ]
  socket.write(`${lines.join('\r\n')}\r\n\r\n`)
  return new WebSocketConnection(socket, events)
}

function header(kind: number, size: number): Buffer {
  if (size < 126) return Buffer.from([0x80 | kind, size])
  if (size < 65536) return Buffer.from([0x80 | kind, 126, size >> 8, size & 0xff])
  const long = Buffer.alloc(10)
  long[0] = 0x80 | kind
  long[1] = 127
  long.writeBigUInt64BE(BigInt(size), 2)
  return long
}

function unmask(mask: Buffer, data: Buffer): Buffer {
  const plain = Buffer.allocUnsafe(data.length)
  const [a, b, c, d] = mask as unknown as [number, number, number, number]
  const even = data.length - (data.length % 4)
  for (let i = 0; i < even; i += 4) {
    plain[i] = data[i]! ^ a
    plain[i + 1] = data[i + 1]! ^ b
    plain[i + 2] = data[i + 2]! ^ c
    plain[i + 3] = data[i + 3]! ^ d
  }
  for (let i = even; i < data.length; i++) plain[i] = data[i]! ^ mask[i % 4]!
  return plain
}
