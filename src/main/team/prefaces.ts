import { t } from '../../shared/i18n'
import { shortId } from '../../shared/session/heading'
import { ledgerText } from '../../shared/team/ledger'
import { type MemoView, memoLines } from '../../shared/team/memo'
import { headingOf, type SessionRuntime } from '../session/runtime'
import type { TeamLedgerBook } from './ledger-book'
import type { TeamMates } from './mates'

interface PrefaceDeps {
  mates: TeamMates
  ledger: Pick<TeamLedgerBook, 'rows'>
  memosOf(sessionId: string): MemoView[]
  memberLimitOf(repoPath: string): number
}

/** From here on a member's conversation is too full for another large assignment. */
const CONTEXT_PERCENT = 60

/** What `claude` is told of its place in a team. The conversation never shows it. */
export class TeamPrefaces {
  constructor(private readonly deps: PrefaceDeps) {}

  /** In front of the first instruction that the manager gets from the person. */
  forManager(session: SessionRuntime): string | null {
    if (!this.deps.mates.isManager(session) || session.instructed) return null
    if (!session.begunAnew) return this.contract(session, t.prompt.team.ledger.handoff)
    const memos = memoLines(this.deps.memosOf(session.record.id))
    const promised = memos.length > 0 ? [[t.rebuild.prompt.memosHead, ...memos].join('\n')] : []
    return [this.contract(session, t.prompt.team.ledger.rebuild), ...promised].join('\n\n')
  }

  /** In front of the person's words to a member that its manager has given more to do. */
  forMember(session: SessionRuntime): string | null {
    if (this.deps.mates.managerOf(session) === null) return null
    const held = session.snapshot.teamInbox.filter(({ role }) => role === 'assignment')
    const contract = session.begunAnew ? this.contractFor(session) : null
    const waits = held.length > 0 ? t.prompt.team.heldBeforeHuman(held.length) : null
    return [contract, waits].filter(Boolean).join('\n\n') || null
  }

  /** In front of letters to one whose conversation knows nothing any more. */
  forLetters(session: SessionRuntime): string | null {
    return session.begunAnew ? (this.forManager(session) ?? this.contractFor(session)) : null
  }

  /** In front of a member's first assignment. */
  contractFor(member: SessionRuntime): string | null {
    const manager = this.deps.mates.managerOf(member)
    return manager && t.prompt.team.memberContract(headingOf(manager), shortId(manager.record.id))
  }

  /** How a manager's rebuilt conversation begins, and the lines that must be in it. */
  rebuildHead(session: SessionRuntime): { text: string; rows: string[] } | null {
    if (!this.deps.mates.isManager(session)) return null
    const [, ...rows] = this.ledgerOf(session).split('\n')
    return {
      text: this.contract(session, t.prompt.team.ledger.rebuild),
      rows: rows.map(row => row.trim()).filter(Boolean),
    }
  }

  private contract(manager: SessionRuntime, ledgerHead: string): string {
    const limit = this.deps.memberLimitOf(manager.record.repoPath)
    const contract = t.prompt.team.managerContract(limit, CONTEXT_PERCENT)
    const ledger = this.ledgerOf(manager)
    return ledger === '' ? contract : `${contract}\n\n${ledgerHead}\n${ledger}`
  }

  private ledgerOf({ record }: SessionRuntime): string {
    return record.groupId === null ? '' : ledgerText(this.deps.ledger.rows(record.groupId))
  }
}
