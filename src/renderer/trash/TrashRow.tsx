import type { TrashItem, TrashRetention } from '../../shared/trash'
import { RowActions, type RowWork } from './RowActions'
import { RowBody, RowStatus, sessionFacts, timeFacts } from './row-parts'

interface TrashRowProps {
  item: TrashItem
  retention: TrashRetention
  work: RowWork
  onRead(id: string): void
}

export function TrashRow({ item, retention, work, onRead }: TrashRowProps) {
  const { sessionId, repo, busy } = item
  return (
    <li className="trash-row" data-trash-row={sessionId}>
      <RowBody
        item={item}
        facts={[repo, ...sessionFacts(item), ...timeFacts(item, retention)]}
        onRead={onRead}
      />
      <RowActions id={sessionId} busy={busy} work={work} />
      <RowStatus {...item} />
    </li>
  )
}
