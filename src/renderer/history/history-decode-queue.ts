import type { RecordedEvent } from '../../shared/session/events'
import { unpackScreenHistory } from '../../shared/session/screen-history'

/** The buffer of `bytes` goes along: whoever sent it can't read it any more. */
export interface DecodeRequest {
  no: number
  bytes: Uint8Array
}

export interface DecodeCancel {
  cancel: number
}

/** `past` is null when the bytes hold no history. */
export interface DecodeReply {
  no: number
  past: RecordedEvent[] | null
}

/**
 * The worker's side: one history after the other. `later` runs a step after the messages that have
 * arrived by then, so that a request cancelled while it was decoded costs the window no copy.
 */
export function decodeQueue(
  post: (reply: DecodeReply) => void,
  later: (step: () => void) => void,
): (message: DecodeRequest | DecodeCancel) => void {
  const waiting = new Map<number, Uint8Array>()
  let current: { no: number; cancelled: boolean } | null = null
  let running = false

  const step = () => {
    const [next] = waiting
    if (!next) {
      running = false
      return
    }
    const [no, bytes] = next
    waiting.delete(no)
    const request = { no, cancelled: false }
    current = request
    const past = decode(bytes)
    later(() => {
      current = null
      if (!request.cancelled) post({ no, past })
      step()
    })
  }

  return message => {
    if ('cancel' in message) {
      if (!waiting.delete(message.cancel) && current?.no === message.cancel) {
        current.cancelled = true
      }
      return
    }
    waiting.set(message.no, message.bytes)
    if (running) return
    running = true
    later(step)
  }
}

function decode(bytes: Uint8Array): RecordedEvent[] | null {
  try {
    return unpackScreenHistory(bytes)
  } catch {
    return null
  }
}
