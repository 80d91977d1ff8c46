import type { CardData } from '../../shared/session/card'
import type { AppState } from './app-state'
import { type OverviewFolder, type OverviewRow, toOverviewRows } from './overview-rows'

/** What the list shows, in its order: the keys ⌘1 to ⌘6 count these rows. */
export interface VisibleList {
  rows: OverviewRow[]
  openFolder: OverviewFolder | null
  /** The chosen repository; empty for all, also while the chosen one has no session. */
  repo: string
}

type Shown = Pick<AppState, 'cards' | 'repo' | 'openFolder'>

export function visibleList({ cards, repo, openFolder }: Shown): VisibleList {
  const all: CardData[] = cards ?? []
  const chosen = all.some(card => card.repo === repo) ? repo : ''
  const rows = toOverviewRows(chosen ? all.filter(card => card.repo === chosen) : all)
  const folder = rows.find(row => row.kind === 'folder' && row.folder.key === openFolder)
  if (folder?.kind !== 'folder') return { rows, openFolder: null, repo: chosen }
  const inside = folder.folder.cards.map(card => ({ kind: 'card', card }) as const)
  return { rows: inside, openFolder: folder.folder, repo: chosen }
}
