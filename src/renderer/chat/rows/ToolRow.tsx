import { useContext, useEffect } from 'react'
import { markUnseen } from '../../../shared/outside-text'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { openKey, resultKey, useRowState } from '../../row-memory/row-memory'
import { useFindReveal } from '../find/find-reveal'
import { RowServices, RunningTurn } from '../row-services'
import { FoldHead, Outcome } from './Fold'

export function ToolRow({ item }: { item: ChatItemOf<'tool'> }) {
  const running = useContext(RunningTurn) && !item.lost
  const [open, setOpen] = useRowState(openKey(item.id), false)
  const full = useFullResult(item, open)
  useFindReveal(item.id, setOpen)
  return (
    <div className="call" data-chat="tool">
      <FoldHead
        open={open}
        onToggle={() => setOpen(!open)}
        end={(item.done || running) && <Outcome done={item.done} isError={item.isError} />}
      >
        <span className="mono">{item.label}</span>
      </FoldHead>
      {open && <pre className="call-body">{markUnseen(full ?? item.detail)}</pre>}
    </div>
  )
}

/** Long results arrive as their head; the rest is fetched by whoever opens the row. */
function useFullResult({ id, cut }: ChatItemOf<'tool'>, open: boolean): string | null {
  const { loadToolResult } = useContext(RowServices)
  const [full, setFull] = useRowState<string | null>(resultKey(id), null)
  const missing = open && full === null ? cut?.toolUseId : undefined
  useEffect(() => {
    if (missing === undefined || !loadToolResult) return
    let shown = true
    loadToolResult(missing).then(
      text => {
        if (shown && text !== null) setFull(text)
      },
      // The head stays, and opening the row again asks again.
      () => {},
    )
    return () => {
      shown = false
    }
  }, [missing, loadToolResult, setFull])
  return full
}
