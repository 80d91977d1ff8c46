import { t } from '../../shared/i18n'
import {
  isTrashBundle,
  isTrashExpired,
  type TrashRetention,
  type TrashSnapshot,
  trashRowId,
} from '../../shared/trash'
import { sessionsIn } from './find-session'

/** What waits for the user's word: one row to be deleted, all of them, or those that a new time ends. */
export type Asked =
  { kind: 'purge'; id: string } | { kind: 'empty' } | { kind: 'expire'; retention: TrashRetention }

interface Words {
  title: string
  message: string
  run: string
  /** The one row that is meant. */
  target?: { name: string; repo: string }
  /** Those that go. */
  sessionIds: string[]
}

/** Counted anew while the question is open: what arrives meanwhile goes too. Null: there is nothing left to ask about. */
export function wordsOf(asked: Asked, items: TrashSnapshot['items']): Words | null {
  const rows = items.filter(isMeant(asked))
  const sessionIds = sessionsIn(rows).map(({ sessionId }) => sessionId)
  const [row] = rows
  if (!row) return null
  const texts = t.trash
  const message = texts.confirmEmpty.message(sessionIds.length)
  switch (asked.kind) {
    case 'empty':
      return { ...texts.confirmEmpty, message, sessionIds }
    case 'expire': {
      const { title, run } = texts.setting.confirm
      const span = asked.retention === null ? '' : texts.span(asked.retention)
      return { title: title(span), run, message, sessionIds }
    }
    case 'purge':
      return isTrashBundle(row)
        ? { ...texts.bundle.confirmPurge, message, sessionIds, target: row }
        : {
            ...texts.confirmPurge,
            sessionIds,
            target: { name: row.heading || row.repo, repo: row.repo },
          }
  }
}

function isMeant(asked: Asked): (row: TrashSnapshot['items'][number]) => boolean {
  switch (asked.kind) {
    case 'empty':
      return () => true
    case 'expire':
      return ({ trashedAt }) => isTrashExpired(trashedAt, asked.retention, Date.now())
    case 'purge':
      return row => trashRowId(row) === asked.id
  }
}
