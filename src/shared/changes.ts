import type { PrListRow } from './github/pull-requests'

export interface DiffText {
  text: string
  notice: string | null
}

export interface CommitRow {
  sha: string
  short: string
  subject: string
  pushed: boolean
}

export interface CommitList {
  /** Newest first; null when nobody can tell where the branch began. */
  commits: CommitRow[] | null
  notice: string | null
}

/** How far a session's work has come on its way out: saved, committed, pushed, in a pull request. */
export interface Carryout {
  uncommitted: number
  /** Null when it can't be measured; 0 only when there really are none. */
  commits: number | null
  unpushed: number | null
  prs: PrListRow[]
  prError: string | null
}
