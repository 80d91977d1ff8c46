import type { Refusal } from '../result'

/** Names the pull request or issue that is read. */
export interface GithubRef {
  owner: string
  repo: string
  number: number
}

/** In the order in which they are offered. */
export const MERGE_METHODS = ['squash', 'merge', 'rebase'] as const
export type MergeMethod = (typeof MERGE_METHODS)[number]

export interface ViewerComment {
  /** GitHub's own anchor, so that a link to a comment finds it. */
  id: string
  author: string
  /** Written by a bot. */
  agent: boolean
  body: string
  createdAt: string
  path: string | null
  line: number | null
  outdated: boolean
  thread: boolean
  resolved: boolean
  verdict: 'approved' | 'changes_requested' | null
  /** On the first comment of a review thread only. */
  replies: ViewerComment[]
}

export interface IssueView {
  owner: string
  repo: string
  number: number
  title: string
  body: string
  url: string
  author: string
  state: 'open' | 'closed'
  labels: string[]
  assignees: string[]
  comments: ViewerComment[]
  /** There are more comments than were read. */
  truncated: boolean
}

/** An acceptance criterion, with the line of the pull request that backs it. */
export interface Criterion {
  text: string
  checked: boolean
  proof: string | null
}

export interface LinkedIssue extends IssueView {
  criteria: Criterion[]
  otherPrs: number[]
}

export type TodoItem =
  /** The name is empty when only GitHub knows which one failed. */
  | { kind: 'ci'; name: string }
  | { kind: 'thread'; comment: ViewerComment }
  | { kind: 'criterion'; issue: number; text: string }
  | { kind: 'conflict' }

export interface MergeBar {
  kind: MergeBarKind
  canMerge: boolean
  /** The state changes by waiting: read it again. */
  polling: boolean
  who: string | null
  failed: string[]
  checks: { passed: number; total: number } | null
  /** GitHub has compared the branches. Until then nobody knows of conflicts. */
  compared: boolean
}

/** The one reason that the bar names; the first that holds. */
export type MergeBarKind =
  | 'merged'
  | 'closed'
  | 'queued'
  | 'no_permission'
  | 'draft'
  | 'changes_requested'
  | 'conflict'
  | 'ci_failed'
  | 'ci_running'
  | 'computing'
  | 'queue'
  | 'blocked'
  | 'behind'
  | 'no_method'
  | 'ready'

export interface PrView {
  kind: 'pr'
  owner: string
  repo: string
  number: number
  title: string
  body: string
  url: string
  author: string
  state: 'open' | 'merged' | 'closed'
  isDraft: boolean
  headRef: string
  headOid: string
  /** From a fork. */
  isCrossRepository: boolean
  baseRef: string
  commits: number
  changedFiles: number
  additions: number
  deletions: number
  comments: ViewerComment[]
  unresolved: number
  truncated: boolean
  merge: MergeBar
  methods: MergeMethod[]
  issues: LinkedIssue[]
  todo: TodoItem[]
  changesRequestedBy: string | null
}

/**
 * What a merge now would leave out: changes of the session whose worktree is on the branch, or what its
 * turn comes to.
 */
export type PrRemainder = 'changes' | 'turn'

export type GithubView = ({ kind: 'issue' } & IssueView) | PrView

export interface ChangedFile {
  path: string
  previousPath: string | null
  status: 'added' | 'modified' | 'removed' | 'renamed' | 'other'
  additions: number
  deletions: number
  /** Null for a file that GitHub shows no changes of. */
  patch: string | null
}

export type GithubViewResult =
  { ok: true; view: GithubView } | { ok: false; reason: string; notFound: boolean }

/** What is told of a pull request to an AI that writes about it. */
export interface PrMaterial {
  title: string
  body: string
  changedFiles: number
  additions: number
  deletions: number
  /** Null when they couldn't be listed. */
  files: Pick<ChangedFile, 'path' | 'additions' | 'deletions'>[] | null
  /** Oldest first, each followed by its replies. */
  comments: { author: string; body: string; bot: boolean }[]
}

export type PrMaterialResult =
  | ({ ok: true; pr: PrMaterial } & Pick<PrView, 'headRef' | 'headOid' | 'isCrossRepository'>)
  | Refusal

export type GithubFilesResult = { ok: true; files: ChangedFile[]; truncated: boolean } | Refusal

export type GithubRepoResult = { ok: true; owner: string; repo: string } | Refusal
