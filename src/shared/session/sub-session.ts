import type { RecordedEvent } from './events'

export type SubState = 'idle' | 'waiting_input' | 'running' | 'exited'

/** The read-only branch of a session, where the user asks without disturbing it. */
export interface SubSessionView {
  /** Numbered by the branch itself, from 0. */
  events: RecordedEvent[]
  state: SubState
  /** Finished turns of the session when the branch was made; -1 when there is none. */
  forkedAtTurn: number
  error: string | null
}
