import type { LedgerMember } from '../../shared/team/ledger-rows'
import type { MemberPhase } from '../../shared/team/member-run'
import { headingOf, type SessionRuntime } from '../session/runtime'

/** A member as the ledger knows it; null once its session is gone. */
export function ledgerMember(
  member: SessionRuntime | undefined,
  phase: MemberPhase | null,
): LedgerMember | null {
  if (!member) return null
  return { title: headingOf(member), live: phase && { phase, reviewing: member.card.reviewing } }
}
