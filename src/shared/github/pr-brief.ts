import type { Partly } from '../brief'
import type { GithubRef } from './github-view'

/** One page that explains a pull request, in the order in which it is written and shown. */
export interface PrBrief {
  summary: string
  behaviors: { who: string; before: string; after: string }[]
  decisions: {
    headline: string
    decision: string
    why: string
    rejected: { option: string; reason: string }[]
    by: 'human' | 'ai'
    basis: string
  }[]
  risks: {
    headline: string
    risk: string
    revert: string
    revertible: 'yes' | 'partial' | 'no' | 'unknown'
  }[]
}

/** In their only order; one that was skipped is missing from a list of phases. */
export const WRITE_PHASES = ['gathering', 'starting', 'reading', 'thinking', 'writing'] as const
export type WritePhase = (typeof WRITE_PHASES)[number]

export interface PrBriefView {
  key: string
  /** "offered": no session here made the pull request, and nobody has asked for the page yet. */
  state: 'making' | 'ready' | 'failed' | 'offered'
  /** Complete only when `state` is "ready". */
  brief: Partly<PrBrief>
  /** Written from the record of the session that made it, or from the pull request alone. */
  source: 'session' | 'pr' | null
  /** The commit it was written for. */
  headOid: string
  error: string | null
  phases?: WritePhase[]
}

/** Only forward: thinking that comes after the writing began changes nothing. */
export function advancePhases(phases: WritePhase[] | undefined, next: WritePhase): WritePhase[] {
  const passed = phases ?? []
  const last = passed.at(-1)
  const isLater = !last || WRITE_PHASES.indexOf(next) > WRITE_PHASES.indexOf(last)
  return isLater ? [...passed, next] : [...passed]
}

/** Whether there were pushes since; never when one of the commits isn't known. */
export function isStale({ headOid }: { headOid: string }, currentHead: string): boolean {
  return headOid !== '' && currentHead !== '' && headOid !== currentHead
}

/** One key a pull request: GitHub doesn't tell letter case apart in its names. */
export function prBriefKey({ owner, repo, number }: GithubRef): string {
  return `${owner}/${repo}#${number}`.toLowerCase()
}
