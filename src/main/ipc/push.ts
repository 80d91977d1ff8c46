import type { Push } from '../../shared/api-spec'

/** The page to push to. Sending to a destroyed window is an error. */
interface PushTarget {
  send(channel: string, ...args: unknown[]): void
  alive(): boolean
}

/** Work that ends late (a process, a timer) may push when the window is gone: nothing is sent. */
export function createPush({ send, alive }: PushTarget): Push {
  return (channel, ...args) => {
    if (alive()) send(channel, ...args)
  }
}
