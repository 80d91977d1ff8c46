import { t } from '../i18n'
import { shorten } from '../long-text'
import type { LedgerDep, TeamLedgerEntry } from './ledger-entry'

// What an assignment waits for. A member that ended its work without a pull request is often told
// to go on, and what waited for it then waits for that.

export type Entries = ReadonlyMap<string, TeamLedgerEntry>

/** A row lists all that it waits for in one line. */
const FOLLOWED_CHARS = 30

/** The first line of an assignment. */
export function assignmentLine(text: string, max = 80): string {
  const [line = ''] = text.trim().split('\n')
  return shorten(line.trim(), max)
}

/** A pull request that was named counts until the run has found one itself. */
export function prOf({ pr, assignedPr }: TeamLedgerEntry): number | null {
  return pr ?? assignedPr
}

/** An outcome tells of a pull request, also where only its number was named. */
function closedWithoutPr({ pr, prState, end, stoppedAt }: TeamLedgerEntry): boolean {
  return pr === null && prState === null && (end !== null || stoppedAt !== null)
}

/** The assignment that a dependency waits for now. */
function depTarget(entryId: string, entries: Entries): TeamLedgerEntry | null {
  let target = entries.get(entryId) ?? null
  while (target && closedWithoutPr(target)) {
    const next = nextOf(target, entries)
    if (!next) break
    target = next
  }
  return target
}

/** The same member's next one; those of one moment follow each other as in the ledger. */
function nextOf(entry: TeamLedgerEntry, entries: Entries): TeamLedgerEntry | null {
  if (entry.memberId === '') return null
  let next: TeamLedgerEntry | null = null
  let isBehind = false
  for (const other of entries.values()) {
    if (other === entry) isBehind = true
    else if (other.memberId === entry.memberId) {
      const { startedAt } = other
      const isLater = startedAt > entry.startedAt || (isBehind && startedAt === entry.startedAt)
      if (isLater && (!next || startedAt < next.startedAt)) next = other
    }
  }
  return next
}

export function depLabel(dep: LedgerDep, entries: Entries): string {
  if (dep.kind === 'pr') return `#${dep.pr}`
  const target = depTarget(dep.entryId, entries)
  if (!target) return dep.label
  const { depFollowed, depWithPr, depStalled, depUnknown } = t.prompt.team.ledger
  const label =
    target.id === dep.entryId
      ? dep.label
      : depFollowed(dep.label, assignmentLine(target.assignment, FOLLOWED_CHARS))
  const pr = prOf(target)
  if (pr !== null) return depWithPr(label, pr)
  if (!closedWithoutPr(target)) return label
  return target.end === 'prUnknown' ? depUnknown(label) : depStalled(label)
}

/** The last three can't be waited for: the assignment behind is given up. */
type DepVerdict = 'done' | 'waits' | 'closed' | 'missing' | 'memberGone'

export function depVerdict(
  dep: LedgerDep,
  entries: Entries,
  isThere: (memberId: string) => boolean,
): DepVerdict {
  if (dep.kind === 'pr') return verdictOf(dep.state)
  const target = depTarget(dep.entryId, entries)
  if (!target) return 'missing'
  if (target.prState === null && prOf(target) === null && !isThere(target.memberId)) {
    return 'memberGone'
  }
  return verdictOf(target.prState)
}

function verdictOf(state: 'open' | 'merged' | 'closed' | null): DepVerdict {
  if (state === 'closed') return 'closed'
  return state === 'merged' ? 'done' : 'waits'
}

/** The pull request whose outcome the dependency waits for, once it is known which. */
export function depPr(dep: LedgerDep, entries: Entries): number | null {
  if (dep.kind === 'pr') return verdictOf(dep.state) === 'waits' ? dep.pr : null
  const target = depTarget(dep.entryId, entries)
  return target?.prState === null ? prOf(target) : null
}

/** The assignment as it will be once the outcome is written: that waits until the news is told. */
export function patchPr(
  entry: TeamLedgerEntry,
  repoPath: string,
  pr: number,
  outcome: 'merged' | 'closed',
): TeamLedgerEntry {
  if (entry.repoPath !== repoPath) return entry
  const isAbout = (dep: LedgerDep) => dep.kind === 'pr' && dep.pr === pr && dep.state !== outcome
  const isOwn = prOf(entry) === pr && entry.prState !== outcome
  if (!isOwn && !entry.after.some(isAbout)) return entry
  return {
    ...entry,
    prState: isOwn ? outcome : entry.prState,
    after: entry.after.map(dep => (isAbout(dep) ? { ...dep, state: outcome } : dep) as LedgerDep),
  }
}
