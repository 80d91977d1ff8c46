/** New branches take the first; the second is older and only found and deleted. */
export const BRANCH_PREFIXES = ['vantrel/', 'quorl/'] as const

/** The branch a new session starts on. A live session may be on another: ask its worktree. */
export function branchOf(name: string): string {
  return BRANCH_PREFIXES[0] + name
}

export function legacyBranchOf(name: string): string {
  return BRANCH_PREFIXES[1] + name
}

/** A remote answers in its own order, which changes from day to day. */
export function sortBranches(names: string[]): string[] {
  return [...new Set(names)].sort((a, b) => a.localeCompare(b))
}
