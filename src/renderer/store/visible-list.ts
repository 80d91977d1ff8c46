import type { CardData } from '../../shared/session/card'
import type { AppState } from './app-state'
import { inHeldOrder } from './held-order'
import { type OverviewFolder, type OverviewRow, toOverviewRows } from './overview-rows'

/** What the list shows, in its order: the keys ⌘1 to ⌘6 count these rows. */
export interface VisibleList {
  rows: OverviewRow[]
  openFolder: OverviewFolder | null
  /** The chosen repository; empty for all, also while the chosen one has no session. */
  repo: string
}

type Shown = Pick<AppState, 'cards' | 'repo' | 'openFolder' | 'heldOrder'>

export function visibleList({ cards, repo, openFolder, heldOrder }: Shown): VisibleList {
  const all: CardData[] = cards ?? []
  const chosen = all.some(card => card.repo === repo) ? repo : ''
  const rows = toOverviewRows(chosen ? all.filter(card => card.repo === chosen) : all)
  const folder = rows.find(row => row.kind === 'folder' && row.folder.key === openFolder)
  if (folder?.kind !== 'folder')
    return { rows: steady(rows, heldOrder), openFolder: null, repo: chosen }
  const inside = folder.folder.cards.map(card => ({ kind: 'card', card }) as const)
  return { rows: steady(inside, heldOrder), openFolder: folder.folder, repo: chosen }
}

export function rowKey(row: OverviewRow): string {
  return row.kind === 'card' ? row.card.sessionId : row.folder.key
}

function steady(rows: OverviewRow[], held: string[] | null): OverviewRow[] {
  if (held === null) return rows
  const byKey = new Map(rows.map(row => [rowKey(row), row]))
  return inHeldOrder([...byKey.keys()], held).flatMap(key => byKey.get(key) ?? [])
}
