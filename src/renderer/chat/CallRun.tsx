import { memo, useContext, useEffect, useRef, useState } from 'react'
import { foldLabel } from '../../shared/chat-fold'
import type { ChatItem } from '../../shared/session/chat-item'
import { openKey, RowMemory, useRowState } from '../row-memory/row-memory'
import { findHandles, ItemBody } from './ChatRow'
import { useHoldsHit } from './find/find-reveal'
import { FoldHead } from './rows/Fold'
import { CopiedWhole, holdsSelectionEnd } from './use-selected-rows'

interface CallRunProps {
  items: ChatItem[]
  /** It was there before, and only comes into view. */
  still: boolean
}

/** Calls with nothing said between them: one as it is, more as one line that opens. */
export const CallRun = memo(function CallRun({ items, still }: CallRunProps) {
  const { id } = items[0]!
  const [wasThere] = useState(still)
  const [chosen, setOpen] = useRowState<boolean | null>(`${id}:run`, null)
  const folds = items.length > 1

  const found = useHoldsHit(items)
  useEffect(() => {
    if (found) setOpen(true)
  }, [found, setOpen])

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
      {(open || !folds) && (
        <div className={folds ? 'run-calls' : undefined}>
          {partsOf(items).map((part, at) => (
            <CallPart key={part[0]!.id} items={part} drawn={at === 0} />
          ))}
        </div>
      )}
    </div>
  )
}, isSameRun)

/** A run can have a thousand calls, of which a screen shows thirty. */
const PART = 15
/** Of a closed call. */
const CALL_HEIGHT = 24

function partsOf(items: ChatItem[]): ChatItem[][] {
  return Array.from({ length: Math.ceil(items.length / PART) }, (_, at) =>
    items.slice(at * PART, (at + 1) * PART),
  )
}

/** Some calls of an open run, drawn while they are near the view. */
const CallPart = memo(function CallPart({ items, drawn }: { items: ChatItem[]; drawn: boolean }) {
  const part = useRef<HTMLDivElement>(null)
  const height = useRef(items.length * CALL_HEIGHT)
  const [near, setNear] = useState(drawn)
  const found = useHoldsHit(items)
  const copied = useContext(CopiedWhole)

  useEffect(() => {
    const element = part.current!
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (!entry) return
        height.current = entry.boundingClientRect.height
        setNear(entry.isIntersecting || holdsSelectionEnd(element))
      },
      { root: element.closest('.chat-pane'), rootMargin: '100% 0px' },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  if (!near && !found && !copied) return <div ref={part} style={{ height: height.current }} />
  return (
    <div ref={part}>
      {items.map(item => (
        <div key={item.id} {...findHandles(item)}>
          <ItemBody item={item} />
        </div>
      ))}
    </div>
  )
}, isSameRun)

interface Run {
  items: ChatItem[]
}

function isSameRun({ items: before }: Run, { items: now }: Run): boolean {
  return before.length === now.length && before.every((item, at) => item === now[at])
}
