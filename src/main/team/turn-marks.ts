/**
 * Ids of members to whom something happened in their present turn. Their next turn's start forgets it,
 * but for `leaving` and `unsaved`.
 */
export interface TurnMarks {
  /** Wrote to its manager with `vantrel report`. */
  readonly reported: Set<string>
  /** `vantrel stop` ended the turn. */
  readonly stopped: Set<string>
  /** Goes to the trash when its turn ends; its manager hears no more of it. */
  readonly leaving: Set<string>
  /** Goes to the trash when a turn ends and no file is left uncommitted. */
  readonly unsaved: Set<string>
}

export function turnMarks(): TurnMarks {
  return { reported: new Set(), stopped: new Set(), leaving: new Set(), unsaved: new Set() }
}
