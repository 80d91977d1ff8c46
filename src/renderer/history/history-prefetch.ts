import type { RecordedEvent } from '../../shared/session/events'
import { missingIn } from './missing-in'

interface Entry {
  id: string
  past: Promise<RecordedEvent[]>
  /** What was pushed for the session since. */
  tail: RecordedEvent[]
  cancel: AbortController
  taken: boolean
  timer: ReturnType<typeof setTimeout>
}

interface Deps {
  fetch(id: string): Promise<Uint8Array>
  /** May not block the window: nobody may ever want this history. */
  decode(bytes: Uint8Array, signal: AbortSignal): Promise<RecordedEvent[]>
  decodeHere(bytes: Uint8Array): RecordedEvent[]
}

const TTL_MS = 20_000

/** Fetches the history of the one session that the user is likely to open next. */
export class HistoryPrefetch {
  #held: Entry | null = null
  readonly #deps: Deps
  readonly #ttlMs: number

  constructor(deps: Deps, { ttlMs = TTL_MS } = {}) {
    this.#deps = deps
    this.#ttlMs = ttlMs
  }

  prefetch(id: string): void {
    if (this.#held?.id === id) return
    this.drop()
    const entry: Entry = {
      id,
      past: Promise.resolve([]),
      tail: [],
      cancel: new AbortController(),
      taken: false,
      timer: setTimeout(() => this.#dropEntry(entry), this.#ttlMs),
    }
    this.#held = entry
    entry.past = this.#read(entry)
    // Nobody may ever ask for it, so its failure has to be looked at here.
    entry.past.catch(() => this.#dropEntry(entry))
  }

  /** A pushed event; without it, the conversation would miss a line when it opens. */
  append(id: string, recorded: RecordedEvent): void {
    if (this.#held?.id === id) this.#held.tail.push(recorded)
  }

  /** Hands the history over; null when none is held for this session. */
  take(id: string): Promise<RecordedEvent[]> | null {
    const entry = this.#held
    if (entry?.id !== id) return null
    clearTimeout(entry.timer)
    entry.taken = true
    this.#held = null
    return entry.past.then(past => {
      const newer = missingIn(past, entry.tail)
      return newer.length === 0 ? past : [...past, ...newer]
    })
  }

  drop(): void {
    if (this.#held) this.#dropEntry(this.#held)
  }

  #dropEntry(entry: Entry): void {
    if (this.#held !== entry) return
    this.#held = null
    clearTimeout(entry.timer)
    entry.cancel.abort()
  }

  async #read(entry: Entry): Promise<RecordedEvent[]> {
    const bytes = await this.#deps.fetch(entry.id)
    if (entry.cancel.signal.aborted) throw new Error('dropped')
    // The user waits for it by now: the way through the worker would only add to that.
    if (entry.taken) return this.#deps.decodeHere(bytes)
    return this.#deps.decode(bytes, entry.cancel.signal)
  }
}
