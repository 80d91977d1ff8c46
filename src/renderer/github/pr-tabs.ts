import type { ComponentType } from 'react'
import { PR_TABS, type PrTab } from '../../shared/github/first-tab'
import type { PrView } from '../../shared/github/github-view'
import { LinkedIssues } from './LinkedIssues'
import { PrComments } from './PrComments'
import { Summary } from './Summary'
import { TodoList } from './TodoList'
import { Understand } from './understand/Understand'
import type { HandOver } from './use-hand-over'

/** What the tab of a pull request is given. */
export interface PrTabProps {
  /**
   * The newest reading: another object every 30 seconds while checks run. What is read once hangs on
   * its numbers and names, never on the object. They are this pull request's also when the drawer was
   * opened from the issue that it closes.
   */
  view: PrView
  /** The issue whose number was pressed; null when it was the pull request's own. */
  issue: number | null
  /** The comment whose link was pressed, of that issue or of the pull request. */
  comment: string | null
  handOver: HandOver | null
}

/** What each shows. The changed files are drawn by the drawer itself, which keeps them. */
export const PR_TAB_BODIES: Record<PrTab, ComponentType<PrTabProps> | null> = {
  understand: Understand,
  todo: TodoList,
  summary: Summary,
  comments: PrComments,
  changes: null,
  issue: LinkedIssues,
}

export function offeredTabs(view: PrView): PrTab[] {
  return PR_TABS.filter(tab => tab !== 'issue' || view.issues.length > 0)
}
