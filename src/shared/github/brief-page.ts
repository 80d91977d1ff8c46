import type { Partly } from '../brief'
import type { PrBrief, PrBriefView } from './pr-brief'

/** From the top of the page, which is also the order of writing. */
const BRIEF_SECTIONS = ['summary', 'behaviors', 'decisions', 'risks'] as const
export type BriefSection = (typeof BRIEF_SECTIONS)[number]

/** The section that is being written; null when nothing is. */
export function writingSection(view: PrBriefView | null): BriefSection | null {
  if (view && view.state !== 'making') return null
  return BRIEF_SECTIONS.findLast(section => view?.brief[section] !== undefined) ?? 'summary'
}

type Decision = Partly<PrBrief['decisions'][number]>

/**
 * What an AI chose comes first, as nobody has looked at it yet. Only once all are written: nothing
 * may jump while it is read. Each keeps the place where it was written as its identity.
 */
export function orderDecisions<T extends Decision>(
  decisions: T[],
  ready: boolean,
): { decision: T; written: number }[] {
  const all = decisions.map((decision, written) => ({ decision, written }))
  if (!ready) return all
  const byAi = ({ decision }: { decision: T }) => decision.by === 'ai'
  return [...all.filter(byAi), ...all.filter(entry => !byAi(entry))]
}

interface BriefCounts {
  behaviors: number
  decisions: number
  ai: number
  risks: number
  /** Null while no risk says whether it can be reverted. */
  noRevert: number | null
}

export function briefCounts({ behaviors, decisions, risks }: Partly<PrBrief>): BriefCounts {
  const told = (risks ?? []).filter(({ revertible }) => revertible !== undefined)
  return {
    behaviors: behaviors?.length ?? 0,
    decisions: decisions?.length ?? 0,
    ai: (decisions ?? []).filter(({ by }) => by === 'ai').length,
    risks: risks?.length ?? 0,
    noRevert: told.length > 0 ? told.filter(({ revertible }) => revertible === 'no').length : null,
  }
}
