import { t } from '../i18n'
import type { CardData } from './card'
import { isAsked } from './card-rules'

/**
 * The tabs of a session. Their order is that of the rail, of ⌘1 to ⌘5 and of the sheet of keys, so
 * that the place a user counts and the digit pressed always agree.
 */
export const TABS = ['chat', 'analysis', 'changes', 'parallel', 'terminal'] as const
export type TabKey = (typeof TABS)[number]

/**
 * Their order in the new layout, which has no digits for them: what is read first, then where one
 * acts, then what is counted.
 */
export const INSIDE_TABS: readonly TabKey[] = [
  'chat',
  'changes',
  'terminal',
  'analysis',
  'parallel',
]

/** The tab beside one, by that order; behind the last one comes the first. */
export function stepTab(tab: TabKey, by: 1 | -1): TabKey {
  const place = (INSIDE_TABS.indexOf(tab) + by) % INSIDE_TABS.length
  return INSIDE_TABS.at(place) ?? tab
}

export function tabLabel(key: TabKey): string {
  return t.focus.tabs[key]
}

/** What a tab has to tell while another one is open. */
export type TabMark =
  { kind: 'you' } | { kind: 'count'; name: 'count' | 'running' | 'unread'; n: number }

interface TabFacts {
  card: CardData
  /** The one that is open, where its question is in sight; null tells of it all the same. */
  tab: TabKey | null
  /** How many files the session has changed. */
  changeCount: number
}

export function tabMarkOf(key: TabKey, { card, tab, changeCount }: TabFacts): TabMark | null {
  if (key === 'chat') return isAsked(card) && tab !== 'chat' ? { kind: 'you' } : null
  if (key === 'changes') return countMark('count', changeCount)
  if (key !== 'parallel') return null
  return (
    countMark('running', card.backgroundTasks.length) ?? countMark('unread', card.parallelUnread)
  )
}

function countMark(name: 'count' | 'running' | 'unread', n: number): TabMark | null {
  return n > 0 ? { kind: 'count', name, n } : null
}

/** What the sheet of keys says about them: the rail itself shows icons only. */
export function tabRows(): { key: TabKey; hint: string; label: string }[] {
  return TABS.map((key, place) => ({
    key,
    hint: `⌘${place + 1}`,
    label: t.focus.tabRow(tabLabel(key)),
  }))
}
