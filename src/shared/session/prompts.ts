import type { SessionEvent } from './events'

/** `n` is its turn's. `number`: as the conversation numbers the user's own; null for the application's. */
export type Prompt = { n: number; number: number | null; text: string }

/** The instructions given so far. */
export function toPrompts(events: SessionEvent[]): Prompt[] {
  let own = 0
  return events
    .filter(event => event.kind === 'user_echo')
    .map(({ text, via }, index) => ({
      n: index + 1,
      number: via === 'host' ? null : ++own,
      text,
    }))
}
