import type { SessionEvent } from './events'

export type Prompt = { n: number; text: string }

/** The instructions given so far, numbered from 1. */
export function toPrompts(events: SessionEvent[]): Prompt[] {
  return events
    .filter(event => event.kind === 'user_echo')
    .map(({ text }, index) => ({ n: index + 1, text }))
}
