import { useContext, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { t } from '../../../shared/i18n'
import { markUnseen } from '../../../shared/outside-text'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { openKey, useRowState } from '../../row-memory/row-memory'
import { useFindReveal } from '../find/find-reveal'
import { RowServices } from '../row-services'
import { FoldHead, Outcome } from './Fold'

/** A command that the user ran; it starts open, because its result is what was wanted. */
export function ShellRow({ item }: { item: ChatItemOf<'shell'> }) {
  const [open, setOpen] = useRowState(openKey(item.id), true)
  useFindReveal(item.id, setOpen)
  const caption = [item.note, !item.delivered && t.chat.shell.pending].filter(Boolean).join(' · ')
  return (
    <div className="call" data-chat="shell">
      <FoldHead
        open={open}
        onToggle={() => setOpen(!open)}
        end={<Outcome done={item.done} isError={item.isError} />}
      >
        <span data-find-skip="" className="shell-sign">
          !
        </span>
        <span className="mono">{markUnseen(item.command)}</span>
      </FoldHead>
      {!item.done && <RunningShell runId={item.runId} open={open} />}
      {open && item.done && (
        <>
          {item.output === '' ? (
            <p className="call-body faint" data-find-skip="">
              {t.chat.shell.noOutput}
            </p>
          ) : (
            <pre className="call-body">{markUnseen(item.output)}</pre>
          )}
          {caption && (
            <p className="call-caption" data-find-skip="">
              {caption}
            </p>
          )}
        </>
      )}
    </div>
  )
}

const LOOK_MS = 500

/** What a command prints, while it does, and the way to end it. */
function RunningShell({ runId, open }: { runId: string; open: boolean }) {
  const { shells } = useContext(RowServices)
  const [output, setOutput] = useState('')
  useEffect(() => {
    if (!open || !shells) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let isOver = false
    const look = async () => {
      const text = await shells.output(runId).catch(() => null)
      if (isOver) return
      if (text !== null) setOutput(text)
      timer = setTimeout(look, LOOK_MS)
    }
    void look()
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [runId, open, shells])

  const box = useRef<HTMLPreElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the newest lines are at the end
  useLayoutEffect(() => {
    if (box.current) box.current.scrollTop = box.current.scrollHeight
  }, [output])

  if (!shells) return null
  return (
    <>
      {open && output !== '' && (
        <pre ref={box} className="call-body" data-find-skip="">
          {markUnseen(output)}
        </pre>
      )}
      <p className="call-caption" data-find-skip="">
        <button
          type="button"
          className="btn small"
          data-shell-stop=""
          onClick={() => shells.stop(runId)}
        >
          {t.chat.shell.stop}
        </button>
      </p>
    </>
  )
}
