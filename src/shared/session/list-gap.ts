import { t } from '../i18n'

/**
 * Why the list of sessions lacks some: their file was damaged and set aside, or rows in it lack what a
 * session can't be without.
 */
export type ListGap = 'damaged' | 'partial'

export function listGapText(gap: ListGap): string {
  return gap === 'damaged' ? t.session.listIncomplete : t.session.listPartial
}
