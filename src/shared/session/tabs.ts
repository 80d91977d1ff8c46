import { t } from '../i18n'

/**
 * The tabs of a session. Their order is that of the rail, of ⌘1 to ⌘5 and of the sheet of keys, so
 * that the place a user counts and the digit pressed always agree.
 */
export const TABS = ['chat', 'analysis', 'changes', 'parallel', 'terminal'] as const
export type TabKey = (typeof TABS)[number]

export function tabLabel(key: TabKey): string {
  return t.focus.tabs[key]
}

/** What the sheet of keys says about them: the rail itself shows icons only. */
export function tabRows(): { key: TabKey; hint: string; label: string }[] {
  return TABS.map((key, place) => ({
    key,
    hint: `⌘${place + 1}`,
    label: t.focus.tabRow(tabLabel(key)),
  }))
}
