import { t } from '../../shared/i18n'
import { depLabel, depVerdict, type Entries } from '../../shared/team/ledger-deps'
import type { LedgerDep, TeamLedgerEntry } from '../../shared/team/ledger-entry'

/** What becomes of one assignment that waits, with the line that tells it. */
export interface Step {
  entryId: string
  /** Null: it is given up. */
  wait: 'starting' | 'slot' | null
  line: string
}

interface Team {
  memberLimit: number
  memberCount: number
  isThere(memberId: string): boolean
  /** A session comes up for the assignment. */
  isStarting(entryId: string): boolean
}

/** Places go to those that have waited longest. */
export function planWaits(entries: Entries, team: Team): Step[] {
  const { after } = t.prompt.team
  const waiting = [...entries.values()].filter(({ wait }) => wait !== null)
  waiting.sort((a, b) => a.startedAt - b.startedAt)
  const starting = waiting.filter(({ wait }) => wait === 'starting').length
  let free = team.memberLimit - team.memberCount - starting
  return waiting.flatMap((entry): Step | [] => {
    const { id: entryId, memberTitle: title, wait } = entry
    if (wait === 'starting') {
      if (team.isStarting(entryId)) return []
      return { entryId, wait: null, line: after.interrupted(title) }
    }
    const failure = failureOf(entry, entries, team)
    if (failure !== null) return { entryId, wait: null, line: failure }
    const isDone = entry.after.every(dep => depVerdict(dep, entries, team.isThere) === 'done')
    if (!isDone) return []
    if (free > 0) {
      free--
      return { entryId, wait: 'starting', line: after.start(title) }
    }
    if (wait === 'slot') return []
    return { entryId, wait: 'slot', line: after.slot(title, team.memberLimit) }
  })
}

/** Why the assignment can't be waited for any more, told by the first dependency that says so. */
function failureOf(entry: TeamLedgerEntry, entries: Entries, team: Team): string | null {
  const { after } = t.prompt.team
  for (const dep of entry.after) {
    const verdict = depVerdict(dep, entries, team.isThere)
    if (verdict === 'closed') return after.closed(entry.memberTitle, depLabel(dep, entries))
    if (verdict === 'missing' || verdict === 'memberGone') {
      return after[verdict](entry.memberTitle, plainLabel(dep))
    }
  }
  return null
}

function plainLabel(dep: LedgerDep): string {
  return dep.kind === 'pr' ? `#${dep.pr}` : dep.label
}
