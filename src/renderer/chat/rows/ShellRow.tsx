import { t } from '../../../shared/i18n'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { openKey, useRowState } from '../../row-memory/row-memory'
import { useFindReveal } from '../find/find-reveal'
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
        <span className="mono">{item.command}</span>
      </FoldHead>
      {open && item.done && (
        <>
          {item.output === '' ? (
            <p className="call-body faint" data-find-skip="">
              {t.chat.shell.noOutput}
            </p>
          ) : (
            <pre className="call-body">{item.output}</pre>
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
