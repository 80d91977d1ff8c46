export interface RepoRule {
  name: string
  /** Globs from the repository's root; none means that the rule is always read. */
  paths: string[]
  body: string
  /** The AI reviewer doesn't check this rule. */
  skipReview?: true
}

export interface RepoInstructionsView {
  /** Null for a repository without an origin: it has no instructions. */
  key: string | null
  claudeMd: string
  rules: RepoRule[]
  /** Folders where instructions placed by hand keep ours out. */
  blocked: string[]
}

export function noOriginView(): RepoInstructionsView {
  return { key: null, claudeMd: '', rules: [], blocked: [] }
}

export interface InstructionsHistoryEntry {
  rev: string
  at: number
  message: string
}
