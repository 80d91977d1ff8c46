import type { ConciergeRun } from '../concierge/run'
import type { PendingNote } from './card'
import type { SessionState } from './state'

/** A pull request that the manager named as a member's own. */
export interface NamedPr {
  number: number
  head: string | null
}

/**
 * The stored row of a session. Fields that an older version wrote and this one doesn't know are
 * carried along and written back.
 */
export interface SessionRecord {
  id: string
  /** Names the worktree's folder and its branch too. */
  name: string
  title: string | null
  repoPath: string
  worktreePath: string | null
  claudeSessionId: string | null
  accountId: string | null
  /** Where that account keeps its conversations; outlives the account. */
  accountDir: string | null
  state: SessionState
  groupId: string | null
  conciergeRun: ConciergeRun | null
  pending: PendingNote[]
  concierge: boolean
  /** How many settled background tasks the user has looked at. */
  seenParallel: number
  unseenTurns?: number
  model: string | null
  baseBranch: string | null
  lastRespondedAt: string | null
  createdAt: string
  updatedAt: string
  namedPr?: NamedPr
}
