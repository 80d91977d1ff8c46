import type { MessageUsage, SessionEvent } from './events'

/** One instruction's share. `n` numbers the instructions as `toPrompts` does. */
export type TurnTokens = {
  n: number
  steps: number
  readTokens: number
  /** The size of the conversation when the instruction came, and at the turn's latest call. */
  fromTokens: number | null
  toTokens: number | null
}

export type TokenFlow = {
  turns: TurnTokens[]
  contextTokens: number | null
  /** Also counts what was read before the first instruction. */
  readTokens: number
  steps: number
}

/** How much the main conversation had to read. Sub-agents carry no usage and aren't counted. */
export function toTokenFlow(events: SessionEvent[]): TokenFlow {
  const count = new TokenCount()
  for (const event of events) count.add(event)
  return count.flow
}

/**
 * The token flow of a conversation that grows. It is another object whenever it has changed, and a
 * turn that is over stays the same in it.
 */
export class TokenCount {
  #turns: TurnTokens[] = []
  #contextTokens: number | null = null
  #readTokens = 0
  #steps = 0
  #counted: MessageUsage | null = null
  #flow: TokenFlow | null = null

  get flow(): TokenFlow {
    this.#flow ??= {
      turns: this.#turns.slice(),
      contextTokens: this.#contextTokens,
      readTokens: this.#readTokens,
      steps: this.#steps,
    }
    return this.#flow
  }

  add(event: SessionEvent): void {
    if (event.kind === 'user_echo') {
      const n = this.#turns.length + 1
      const fromTokens = this.#contextTokens
      this.#turns.push({ n, steps: 0, readTokens: 0, fromTokens, toTokens: null })
      this.#counted = null
      this.#flow = null
      return
    }
    const usage = 'usage' in event ? event.usage : undefined
    // Each block of one response arrives on its own and repeats the response's usage.
    if (!usage || (this.#counted && sameUsage(usage, this.#counted))) return
    this.#counted = usage
    this.#addStep(totalOf(usage))
  }

  #addStep(read: number): void {
    this.#flow = null
    this.#contextTokens = read
    this.#readTokens += read
    this.#steps += 1
    const turn = this.#turns.pop()
    if (!turn) return
    this.#turns.push({
      ...turn,
      steps: turn.steps + 1,
      readTokens: turn.readTokens + read,
      toTokens: read,
    })
  }
}

function sameUsage(a: MessageUsage, b: MessageUsage): boolean {
  return (
    a.inputTokens === b.inputTokens &&
    a.cacheCreationTokens === b.cacheCreationTokens &&
    a.cacheReadTokens === b.cacheReadTokens
  )
}

/** What one model call had to read, which is the size of the conversation at that call. */
export function totalOf(usage: MessageUsage): number {
  return usage.inputTokens + usage.cacheCreationTokens + usage.cacheReadTokens
}
