import type { TurnMarks } from './ports'

export function turnMarks(): TurnMarks {
  return { reported: new Set(), stopped: new Set(), leaving: new Set() }
}
