import { isTrashBundle, type TrashItem, type TrashSnapshot } from '../../shared/trash'

export interface FoundSession {
  item: TrashItem
  /** It is restored and deleted with its group, never alone. */
  inBundle: boolean
}

export function findSession(rows: TrashSnapshot['items'], id: string): FoundSession | null {
  for (const row of rows) {
    const inBundle = isTrashBundle(row)
    const item = (inBundle ? row.members : [row]).find(({ sessionId }) => sessionId === id)
    if (item) return { item, inBundle }
  }
  return null
}

/** A group counts by its members. */
export function sessionsIn(rows: TrashSnapshot['items']): TrashItem[] {
  return rows.flatMap(row => (isTrashBundle(row) ? row.members : row))
}

/** A session that nobody named is known by what it was asked. */
export function headingOf({ titled, heading, preview, repo }: TrashItem): string {
  return (!titled && preview.firstRequest) || heading || repo
}
