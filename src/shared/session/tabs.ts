import { t } from '../i18n'

/**
 * The tabs of a session. Their order is that of the rail, of ⌘1 to ⌘5 and of the sheet of keys, so
 * that the place a user counts and the digit pressed always agree.
 */
export const TABS = ['chat', 'analysis', 'changes', 'parallel', 'terminal'] as const
export type TabKey = (typeof TABS)[number]

/** Those with something to show. The others aren't offered, and their digits do nothing. */
const OPEN_TABS = ['chat', 'analysis', 'changes', 'parallel'] as const satisfies TabKey[]
export type OpenTab = (typeof OPEN_TABS)[number]

export function isOpenTab(key: TabKey): key is OpenTab {
  return OPEN_TABS.some(tab => tab === key)
}

export function tabLabel(key: TabKey): string {
  return t.focus.tabs[key]
}

/** What the sheet of keys says about them: the rail itself shows icons only. */
export function tabRows(): { key: TabKey; hint: string; label: string }[] {
  return TABS.filter(isOpenTab).map(key => ({
    key,
    hint: `⌘${TABS.indexOf(key) + 1}`,
    label: t.focus.tabRow(tabLabel(key)),
  }))
}
