import type { LedgerMember } from '../../shared/team/ledger-rows'
import type { MemberPhase } from '../../shared/team/member-run'
import { headingOf, type SessionRuntime } from '../session/runtime'

/** A member as the ledger and the board know it; null once its session is on its way out. */
export function ledgerMember(
  member: SessionRuntime | undefined,
  phase: MemberPhase | null,
): LedgerMember | null {
  if (!member || member.disposed) return null
  return { title: headingOf(member), live: phase && { phase, reviewing: member.card.reviewing } }
}
