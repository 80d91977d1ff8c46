import { t } from '../i18n'
import type { MergeBy } from '../repos'
import type { ConciergeRun } from './run'

/** A pull request whose checks and reviews have passed, as GitHub has just shown it. */
export interface GreenPr {
  number: number
  /** The branch that it goes into now. */
  base: string
  isDraft: boolean
  /** Opened under the user's own account. */
  isMine: boolean
  /** All of its commits are the session's. */
  isOwnWork: boolean
  /** Nobody has yet to approve it. */
  isReviewed: boolean
  /** Other people whose words nobody has settled. */
  objectors: string[]
}

interface Merge {
  run: Pick<ConciergeRun, 'parent' | 'base' | 'spokenAt'>
  pr: GreenPr
  /** Who merges in this repository. */
  mergeBy: MergeBy
  /** The session's switch. */
  isOn: boolean
  /** The user has instructions there that aren't sent yet. */
  holdsNotes: boolean
}

/**
 * The rule of what the application merges by itself: the pull request that this run opened, into the
 * branch that it was opened for, while nobody who may speak has spoken against it. Null: it is merged.
 * Otherwise it waits for the user, and this says why in one line.
 */
export function whyItWaits({ run, pr, mergeBy, isOn, holdsNotes }: Merge): string | null {
  const { waits } = t.autopilot
  // Issues and pull requests share their numbers, and a run begins with its issue.
  if (pr.number < run.parent) return waits.older
  if (!pr.isMine) return waits.opened
  if (!pr.isOwnWork) return waits.mixed
  if (pr.base !== run.base) return waits.retargeted(pr.base)
  if (pr.isDraft) return waits.draft
  if (pr.objectors.length > 0) return waits.objected(pr.objectors.join(', '))
  if (!pr.isReviewed) return waits.unreviewed
  if (run.spokenAt !== null) return waits.spoken
  if (holdsNotes) return waits.held
  if (!isOn) return waits.off
  return mergeBy === 'human' ? waits.yours : null
}
