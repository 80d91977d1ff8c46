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
  const flow: TokenFlow = { turns: [], contextTokens: null, readTokens: 0, steps: 0 }
  let turn: TurnTokens | null = null
  let counted: MessageUsage | null = null
  for (const event of events) {
    if (event.kind === 'user_echo') {
      turn = {
        n: flow.turns.length + 1,
        steps: 0,
        readTokens: 0,
        fromTokens: flow.contextTokens,
        toTokens: null,
      }
      flow.turns.push(turn)
      counted = null
      continue
    }
    const usage = 'usage' in event ? event.usage : undefined
    // Each block of one response arrives on its own and repeats the response's usage.
    if (!usage || (counted && sameUsage(usage, counted))) continue
    counted = usage
    const read = totalOf(usage)
    flow.contextTokens = read
    flow.readTokens += read
    flow.steps += 1
    if (turn) {
      turn.steps += 1
      turn.readTokens += read
      turn.toTokens = read
    }
  }
  return flow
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
