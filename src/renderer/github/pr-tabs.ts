import type { ComponentType } from 'react'
import { PR_TABS, type PrTab } from '../../shared/github/first-tab'
import type { PrView } from '../../shared/github/github-view'
import { Summary } from './Summary'
import { Understand } from './understand/Understand'

/** What the tab of a pull request is given. */
export interface PrTabProps {
  /**
   * The newest reading: another object every 30 seconds while checks run. What is read once hangs on
   * its numbers and names, never on the object. They are this pull request's also when the drawer was
   * opened from the issue that it closes.
   */
  view: PrView
  /**
   * For `useKept`: what is being written outlives another tab and a failed reading. It lives as long
   * as the drawer shows the same item.
   */
  memory: Map<string, unknown>
}

/** The tabs that have something to show; the others aren't offered. */
export const PR_TAB_BODIES: Partial<Record<PrTab, ComponentType<PrTabProps>>> = {
  understand: Understand,
  summary: Summary,
}

export function offeredTabs(view: PrView): PrTab[] {
  return PR_TABS.filter(tab => PR_TAB_BODIES[tab] && (tab !== 'issue' || view.issues.length > 0))
}
