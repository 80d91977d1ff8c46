import type { LastEnd } from './next-step'

/**
 * Ids of members to whom something happened in their present turn. Their next turn's start forgets it,
 * but for `leaving` and `unsaved`.
 */
export interface TurnMarks {
  /** Wrote to its manager with `vantrel report`. */
  readonly reported: Set<string>
  /** The same about a decision that only the person may make. */
  readonly policy: Set<string>
  /** The person has written to it, and no turn has ended since. */
  readonly spoken: Set<string>
  /** `vantrel stop` ended the turn. */
  readonly stopped: Set<string>
  /** Goes to the trash when its turn ends; its manager hears no more of it. */
  readonly leaving: Set<string>
  /** Goes to the trash when a turn ends and no file is left uncommitted. */
  readonly unsaved: Set<string>
  /** How the last turn of each session's process ended, its manager's too. Only another one changes it. */
  readonly ended: Map<string, LastEnd>
}

export function turnMarks(): TurnMarks {
  return {
    reported: new Set(),
    policy: new Set(),
    spoken: new Set(),
    stopped: new Set(),
    leaving: new Set(),
    unsaved: new Set(),
    ended: new Map(),
  }
}
