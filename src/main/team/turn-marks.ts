/**
 * Ids of members to whom something happened in their present turn. Their next turn's start forgets it,
 * but for `leaving`.
 */
export interface TurnMarks {
  /** Wrote to its manager with `vantrel report`. */
  readonly reported: Set<string>
  /** `vantrel stop` ended the turn. */
  readonly stopped: Set<string>
  /** Goes to the trash when its turn ends; its manager hears no more of it. */
  readonly leaving: Set<string>
}

export function turnMarks(): TurnMarks {
  return { reported: new Set(), stopped: new Set(), leaving: new Set() }
}
