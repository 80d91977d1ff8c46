import { decode, encode, type Packet } from './wire'

const ACK_EVERY = 64
const ACK_BYTES = 1_000_000

/**
 * One side of the line between a page and the main process. The line outlives its socket: a
 * new socket of the same page carries on where the last one broke, and every message arrives
 * exactly once and in order.
 */
export class Link {
  private sent = 0
  private unconfirmed: { number: number; packet: Packet }[] = []
  private confirmed = 0
  private bytes = 0
  private out: ((packet: Packet) => void) | null = null
  /** The number of the last message taken; the other side resumes after it. */
  received = 0

  constructor(private readonly deliver: (message: unknown) => void) {}

  /** How much waits for the other side's word that it came. */
  get waiting(): number {
    return this.unconfirmed.length
  }

  connect(out: (packet: Packet) => void, otherReceived: number): void {
    this.out = out
    this.confirm(otherReceived)
    for (const { packet } of this.unconfirmed) out(packet)
  }

  disconnect(): void {
    this.out = null
  }

  send(message: unknown): void {
    const packet = encode([this.sent + 1, message])
    this.sent += 1
    this.unconfirmed.push({ number: this.sent, packet })
    this.out?.(packet)
  }

  take(packet: Packet): void {
    const [number, message] = decode(packet) as [number, unknown]
    if (number === 0) {
      this.confirm(message as number)
      return
    }
    // Sent again after a break, although it had come.
    if (number <= this.received) return
    this.received = number
    this.bytes += packet.length
    if (number - this.confirmed >= ACK_EVERY || this.bytes > ACK_BYTES) {
      this.confirmed = number
      this.bytes = 0
      this.out?.(encode([0, number]))
    }
    this.deliver(message)
  }

  private confirm(number: number): void {
    const kept = this.unconfirmed.findIndex(message => message.number > number)
    this.unconfirmed = kept < 0 ? [] : this.unconfirmed.slice(kept)
  }
}
