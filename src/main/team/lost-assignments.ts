import { lastReply, runReport } from '../../shared/team/run-report'
import type { SessionRuntime } from '../session/runtime'
import { letterFrom } from './letter-from'
import type { LedgerInHub, Letters, MemberRuns, TeamMates } from './ports'

interface Books {
  ledger: LedgerInHub
  runs: Pick<MemberRuns, 'phaseOf'>
  mates: TeamMates
  letters: Letters
  sessions(): { get(id: string): SessionRuntime | undefined }
}

/**
 * The application ended before a member had its assignment. No run carries that, so nobody else would
 * tell the manager.
 */
export function endLostAssignments({ ledger, runs, mates, letters, sessions }: Books): void {
  for (const { memberId } of ledger.unarrived()) {
    if (runs.phaseOf(memberId) !== null) continue
    ledger.patch(memberId, { end: 'restarted', reportedAt: Date.now() })
    const member = sessions().get(memberId)
    const manager = member && mates.managerOf(member)
    if (!manager) continue
    const text = runReport({
      end: { kind: 'restarted', at: 'work', pr: null },
      reply: lastReply(member.snapshot),
      approvals: null,
      cycles: [],
      specFile: null,
      shots: null,
      ofBase: [],
    })
    letters.deliver(manager, [letterFrom(member, 'report', text)], { lasting: true })
  }
}
