import type { GrowingList } from '../growing-list'
import { t } from '../i18n'
import { quoted } from '../outside-text'
import { isEmptyTurn, type RecordedEvent } from './events'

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

/** By part of a conversation: one more row in 100,000 has only the last part counted again. */
const turnsIn = new WeakMap<readonly RecordedEvent[], number>()

/** Turns and not rows: while the session runs, rows arrive every second. */
function completedTurns(rows: GrowingList<RecordedEvent>): number {
  let turns = 0
  for (const part of rows.parts) {
    let known = turnsIn.get(part)
    if (known === undefined) {
      known = part.filter(({ event }) => event.kind === 'result' && !isEmptyTurn(event)).length
      turnsIn.set(part, known)
    }
    turns += known
  }
  return turns
}

/** Whether the session went on since the branch was made. `rows` are the session's own. */
export function isStaleBranch(rows: GrowingList<RecordedEvent>, forkedAtTurn: number): boolean {
  return forkedAtTurn >= 0 && completedTurns(rows) > forkedAtTurn
}

/** A reply of the branch as a quote for the session's composer; the caret lands below it. */
export function quoteForMain(text: string): string {
  return `${quoted(t.prompt.subSessionLead + text)}\n\n`
}

export type SubMark = 'running' | 'unread'

/** What tells of a branch that isn't on screen. */
export function toSubMark(branch: {
  state: SubState
  unread: number
  visible: boolean
}): SubMark | null {
  if (branch.visible) return null
  if (branch.state === 'running') return 'running'
  return branch.unread > 0 ? 'unread' : null
}
