import type { PrView } from './github-view'
import type { GithubLink } from './links'

/** In the order in which they stand. */
export const PR_TABS = ['understand', 'todo', 'summary', 'comments', 'changes', 'issue'] as const
export type PrTab = (typeof PR_TABS)[number]

type Entry = Pick<GithubLink, 'number' | 'commentId'>

/** The issue whose number led to this pull request, because the pull request closes it. */
export function enteredIssue(view: PrView, { number }: Entry): number | null {
  return view.number !== number && view.issues.some(issue => issue.number === number)
    ? number
    : null
}

/** Where a pull request opens. What is left before merging comes first. */
export function firstTab(view: PrView, entry: Entry): PrTab {
  if (enteredIssue(view, entry) !== null) return 'issue'
  if (entry.commentId !== null) return 'comments'
  return view.todo.length > 0 ? 'todo' : 'understand'
}
