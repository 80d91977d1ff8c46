import './chat.css'
import { useLayoutEffect, useRef, useState } from 'react'
import { RowMemory } from '../row-memory/row-memory'
import { ChatRow } from './ChatRow'
import type { ChatPaneProps } from './chat-pane-props'
import { instructionsBefore, pinnedRows } from './conversation-facts'
import { ChatSearch } from './find/ChatSearch'
import { FindReveal } from './find/find-reveal'
import { useChatFind } from './find/use-chat-find'
import { QuestionBrief, RowServices, RunningTurn, useRowServices } from './row-services'
import { useVirtualRows } from './use-virtual-rows'

export type { ChatPaneProps, RevealRequest } from './chat-pane-props'

/**
 * One conversation in a scroll box of its own, as high as what holds it. Give it the session's id as
 * `key`: what was opened, typed or searched belongs to one conversation.
 */
export function ChatPane(props: ChatPaneProps) {
  const { items, tail, findable = false, reveal = null, questionBrief = null } = props
  const rows = useVirtualRows(items, pinnedRows(items))
  const find = useChatFind({ enabled: findable, items, rows, reveal })
  const services = useRowServices(props)
  const [memory] = useState(() => props.memory ?? new Map<string, unknown>())
  const before = useRef(0)
  const known = before.current
  useLayoutEffect(() => {
    before.current = items.length
  }, [items])

  return (
    <RowMemory value={memory}>
      <RowServices value={services}>
        <QuestionBrief value={questionBrief}>
          <RunningTurn value={props.working}>
            <FindReveal value={find.hit?.reveal === 'open' ? find.hit.itemId : null}>
              <div className="chat-pane" ref={rows.box}>
                {find.open && <ChatSearch find={find} />}
                <div className="chat-column" ref={rows.column}>
                  {rows.parts.flatMap(({ kind, from, to }) => {
                    if (kind === 'gap') {
                      // Named by the row below it: then no drawn row ever has to change its place.
                      const key = `above ${items.at(to)?.id ?? 'the end'}`
                      const height = rows.offsets[to]! - rows.offsets[from]!
                      return <div key={key} data-vgap="" aria-hidden="true" style={{ height }} />
                    }
                    let number = instructionsBefore(items, from)
                    return items.slice(from, to).map((item, i) => {
                      if (item.kind === 'user') number += 1
                      const still = from + i < known
                      return <ChatRow key={item.id} item={item} number={number} still={still} />
                    })
                  })}
                  {tail}
                </div>
              </div>
            </FindReveal>
          </RunningTurn>
        </QuestionBrief>
      </RowServices>
    </RowMemory>
  )
}
