import { asRecord, isOneOf } from '../read'

const ENDS = [
  'noPr',
  'prUnknown',
  'prClosed',
  'green',
  'red',
  'reviewLeft',
  'ciStalled',
  'restarted',
  'specDropped',
] as const
export type RunEnd = (typeof ENDS)[number]

/** What an assignment waits for: a pull request of its repository, or another assignment. */
export type LedgerDep =
  | { kind: 'pr'; pr: number; state: 'open' | 'merged' | 'closed' | null }
  | { kind: 'entry'; entryId: string; label: string }

/** One assignment of a team, as `team-ledger.json` keeps it. */
export interface TeamLedgerEntry {
  id: string
  groupId: string
  repoPath: string
  memberId: string
  memberTitle: string
  assignment: string
  grill: boolean
  /** The member has its letter. */
  opened: boolean
  startedAt: number
  ciFixes: number
  /** The one that the member's run found. */
  pr: number | null
  /** The one that the manager named. */
  assignedPr: number | null
  aiLeft: number | null
  reportedAt: number | null
  /** Closed before it came to an end. */
  stoppedAt: number | null
  ci: 'green' | 'red' | null
  /** `retried`: done again after a usage limit. */
  ai: { kind: 'posted' | 'none' | 'skipped'; blocking: number; retried?: boolean }[]
  end: RunEnd | null
  prState: 'merged' | 'closed' | null
  after: LedgerDep[]
  wait: 'deps' | 'slot' | 'starting' | null
  /** What a session gets once one can be started for it. */
  pending: { title: string; text: string; grill: boolean } | null
}

/** Rows of earlier versions lack these. */
const LATER_FIELDS = { opened: true, after: [], wait: null, pending: null, assignedPr: null }

const isText = (value: unknown) => typeof value === 'string'
const isNumber = (value: unknown) => typeof value === 'number'
const isSwitch = (value: unknown) => typeof value === 'boolean'
const orNull = (check: (value: unknown) => boolean) => (value: unknown) =>
  value === null || check(value)
const oneOf = (...choices: unknown[]) => orNull(value => choices.includes(value))
const listOf = (check: (value: Record<string, unknown>) => boolean) => (value: unknown) =>
  Array.isArray(value) && value.every(item => check(asRecord(item)))

const CHECKS: Record<keyof TeamLedgerEntry, (value: unknown) => boolean> = {
  id: isText,
  groupId: isText,
  repoPath: isText,
  memberId: isText,
  memberTitle: isText,
  assignment: isText,
  grill: isSwitch,
  opened: isSwitch,
  startedAt: isNumber,
  ciFixes: isNumber,
  pr: orNull(isNumber),
  assignedPr: orNull(isNumber),
  aiLeft: orNull(isNumber),
  reportedAt: orNull(isNumber),
  stoppedAt: orNull(isNumber),
  ci: oneOf('green', 'red'),
  ai: listOf(
    ({ kind, blocking }) => isOneOf(['posted', 'none', 'skipped'], kind) && isNumber(blocking),
  ),
  end: oneOf(...ENDS),
  prState: oneOf('merged', 'closed'),
  after: listOf(
    dep =>
      (dep.kind === 'pr' && isNumber(dep.pr) && oneOf('open', 'merged', 'closed')(dep.state)) ||
      (dep.kind === 'entry' && isText(dep.entryId) && isText(dep.label)),
  ),
  wait: oneOf('deps', 'slot', 'starting'),
  pending: value => {
    const { title, text, grill } = asRecord(value)
    return value === null || (isText(title) && isText(text) && isSwitch(grill))
  },
}

export function readLedgerEntry(value: unknown): TeamLedgerEntry | null {
  const filled: Record<string, unknown> = { ...LATER_FIELDS, ...asRecord(value) }
  return Object.entries(CHECKS).every(([field, check]) => check(filled[field]))
    ? (filled as unknown as TeamLedgerEntry)
    : null
}
