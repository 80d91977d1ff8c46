import { t } from '../../shared/i18n'
import { isTrashBundle, type TrashSnapshot, trashRowId } from '../../shared/trash'
import { countSessions } from './find-session'

/** What waits for the user's word: one row to be deleted, or all of them. */
export type Asked = { kind: 'purge'; id: string } | { kind: 'empty' }

interface Words {
  title: string
  message: string
  run: string
}

/** Counted anew while the question is open: what arrives meanwhile goes too. Null: there is nothing left to ask about. */
export function wordsOf(asked: Asked, items: TrashSnapshot['items']): Words | null {
  const texts = t.trash
  if (asked.kind === 'empty') {
    const count = countSessions(items)
    return count > 0 ? withCount(texts.confirmEmpty, count) : null
  }
  const row = items.find(each => trashRowId(each) === asked.id)
  if (!row) return null
  return isTrashBundle(row)
    ? withCount(texts.bundle.confirmPurge, row.members.length)
    : texts.confirmPurge
}

function withCount(texts: Omit<Words, 'message'> & { message(n: number): string }, count: number) {
  return { ...texts, message: texts.message(count) }
}
