import { asList, asName, asRecord } from '../read'

/** A turn of a run's session. While it goes on, `to` is null. */
export type RunTurn = { from: string; to: string | null }

/** GitHub has a clock of its own, and a session may write there until its turn ends. */
const SLACK_MS = 10_000

export function beginTurn(turns: RunTurn[], now: Date): RunTurn[] {
  return [...endTurn(turns, now), { from: now.toISOString(), to: null }]
}

export function endTurn(turns: RunTurn[], now: Date): RunTurn[] {
  return turns.map(turn => (turn.to === null ? { ...turn, to: now.toISOString() } : turn))
}

/**
 * Sessions write on GitHub under the user's own account. What was written there while none of its turns
 * went on is the user's.
 */
export function wasAtRest(turns: RunTurn[], at: number): boolean {
  return turns.every(({ from, to }) => {
    const end = to === null ? Number.POSITIVE_INFINITY : Date.parse(to)
    return at < Date.parse(from) - SLACK_MS || at > end + SLACK_MS
  })
}

/** Null for what an earlier version stored: nobody noted them then. */
export function readTurns(stored: unknown): RunTurn[] | null {
  if (!Array.isArray(stored)) return null
  return asList(stored).flatMap(each => {
    const { from, to } = asRecord(each)
    const began = asName(from)
    return began === null ? [] : { from: began, to: asName(to) }
  })
}
