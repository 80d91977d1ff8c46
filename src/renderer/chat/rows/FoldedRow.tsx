import { t } from '../../../shared/i18n'
import { fmtTokens } from '../../../shared/numbers'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import { openKey, useRowState } from '../../row-memory/row-memory'
import { FoldHead } from './Fold'

interface FoldedRowProps {
  id: string
  /** The kind of row, written as `data-chat`. */
  chat: string
  label: string
  text: string
}

/** One quiet line for a long message that the user didn't type. */
export function FoldedRow({ id, chat, label, text }: FoldedRowProps) {
  const [open, setOpen] = useRowState(openKey(id), false)
  return (
    <div className="folded" data-chat={chat}>
      <FoldHead open={open} onToggle={() => setOpen(!open)}>
        {label}
      </FoldHead>
      {open && text !== '' && <div className="folded-text">{text}</div>}
    </div>
  )
}

/** Orders for `claude`, often a page of them. */
export function HostRow({ item }: { item: ChatItemOf<'host'> }) {
  return <FoldedRow id={item.id} chat="host" label={t.chat.fromHost} text={item.text} />
}

export function HandoffRow({ item }: { item: ChatItemOf<'handoff'> }) {
  const label = t.chat.handoffTold(item.brief)
  return <FoldedRow id={item.id} chat="handoff" label={label} text={item.text} />
}

export function RebuildRow({ item }: { item: ChatItemOf<'rebuild'> }) {
  const before = item.before === null ? '?' : fmtTokens(item.before)
  const after = item.after === null ? null : fmtTokens(item.after)
  const label = t.rebuild.row(before, after)
  return <FoldedRow id={item.id} chat="rebuild" label={label} text={item.text} />
}
