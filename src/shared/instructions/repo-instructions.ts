/** The rule that holds what the product is for. It is always read and never reviewed. */
export const PREMISE_RULE = 'premise'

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
