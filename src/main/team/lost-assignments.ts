import { lastReply, runReport } from '../../shared/team/run-report'
import type { SessionRuntime } from '../session/runtime'
import type { TeamLedgerBook } from './ledger-book'
import { type Letters, tellManager } from './letters'
import type { TeamMates } from './mates'
import type { MemberRunBook } from './run/member-run-book'

interface Books {
  ledger: TeamLedgerBook
  runs: Pick<MemberRunBook, 'phaseOf'>
  mates: TeamMates
  letters: Letters
}

/**
 * The application ended before a member had its assignment. No run carries that, so nobody else would
 * tell the manager.
 */
export function endLostAssignments(
  { ledger, runs, mates, letters }: Books,
  sessionOf: (id: string) => SessionRuntime | undefined,
): void {
  for (const { memberId } of ledger.unarrived()) {
    if (runs.phaseOf(memberId) !== null) continue
    ledger.patch(memberId, { end: 'restarted', reportedAt: Date.now() })
    const member = sessionOf(memberId)
    if (!member) continue
    const text = runReport({
      end: { kind: 'restarted', at: 'work', pr: null },
      reply: lastReply(member.snapshot),
      approvals: null,
      cycles: [],
      specFile: null,
      shots: null,
      ofBase: [],
    })
    tellManager({ mates, letters }, member, 'report', text)
  }
}
