import type { CardData } from '../../shared/session/card'
import { isWaiting } from '../../shared/session/card-rules'

export interface RepoTab {
  /** The label, by which a tab is known. */
  repo: string
  repoPath: string
  count: number
  /** One of its sessions needs the user. */
  waiting: boolean
}

/**
 * One tab a repository, in the user's own order and the others behind it by name: tabs never move
 * because sessions come and go.
 */
export function toRepoTabs(cards: CardData[], order: string[] = []): RepoTab[] {
  const tabs = new Map<string, RepoTab>()
  for (const card of cards) {
    const { repo, repoPath } = card
    const tab = tabs.get(repo) ?? { repo, repoPath, count: 0, waiting: false }
    tabs.set(repo, tab)
    tab.count++
    tab.waiting ||= isWaiting(card)
  }
  const rank = ({ repo }: RepoTab) => (order.includes(repo) ? order.indexOf(repo) : order.length)
  return [...tabs.values()].sort((a, b) => rank(a) - rank(b) || a.repo.localeCompare(b.repo))
}

export type DropSide = 'before' | 'after'

/** On which side of the target a dragged tab lands; the mark shown meanwhile tells the same. */
export function repoTabDropSide(tabs: RepoTab[], dragged: string, target: string): DropSide | null {
  const from = tabs.findIndex(tab => tab.repo === dragged)
  const to = tabs.findIndex(tab => tab.repo === target)
  if (from < 0 || to < 0 || from === to) return null
  return from < to ? 'after' : 'before'
}

/** The new saved order. Repositories without a session keep their place in it. */
export function moveRepoTab(
  order: string[],
  tabs: RepoTab[],
  dragged: string,
  target: string,
): string[] {
  const side = repoTabDropSide(tabs, dragged, target)
  if (!side) return [...order]
  const unlisted = tabs.map(tab => tab.repo).filter(repo => !order.includes(repo))
  const others = [...order, ...unlisted].filter(repo => repo !== dragged)
  return others.toSpliced(others.indexOf(target) + (side === 'after' ? 1 : 0), 0, dragged)
}

/** The one repository that an action on this screen can mean, if there is one. */
export function soleRepoTarget(tabs: RepoTab[], selected: string): RepoTab | null {
  if (tabs.length === 1) return tabs[0] ?? null
  return tabs.find(tab => tab.repo === selected) ?? null
}
