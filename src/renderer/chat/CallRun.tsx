import { memo, useContext, useEffect, useState } from 'react'
import { foldLabel } from '../../shared/chat-fold'
import type { ChatItem } from '../../shared/session/chat-item'
import { openKey, RowMemory, useRowState } from '../row-memory/row-memory'
import { findHandles, ItemBody } from './ChatRow'
import { useFindInRun } from './find/find-reveal'
import { FoldHead } from './rows/Fold'

interface CallRunProps {
  items: ChatItem[]
  /** It was there before, and only comes into view. */
  still: boolean
}

/** Calls with nothing said between them: one as it is, more as one line that opens. */
export const CallRun = memo(
  function CallRun({ items, still }: CallRunProps) {
    const { id } = items[0]!
    const [wasThere] = useState(still)
    const [chosen, setOpen] = useRowState<boolean | null>(`${id}:run`, null)
    useFindInRun(items, setOpen)
    const folds = items.length > 1

    // Whoever has opened the first call must not lose it when the next one comes.
    const memory = useContext(RowMemory)
    const isRead = folds && chosen === null && memory?.get(openKey(id)) === true
    useEffect(() => {
      if (isRead) setOpen(true)
    }, [isRead, setOpen])

    const open = chosen ?? isRead
    return (
      <div className="chat-row run" data-vrow={id} data-still={wasThere ? '' : undefined}>
        {folds && (
          <FoldHead open={open} onToggle={() => setOpen(!open)} handle={{ 'data-chat-fold': '' }}>
            {foldLabel(items)}
          </FoldHead>
        )}
        {(open || !folds) &&
          items.map(item => (
            <div key={item.id} className={folds ? 'run-call' : undefined} {...findHandles(item)}>
              <ItemBody item={item} />
            </div>
          ))}
      </div>
    )
  },
  ({ items: before }, { items: now }) =>
    before.length === now.length && before.every((item, at) => item === now[at]),
)
