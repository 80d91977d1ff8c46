import { t } from '../../../shared/i18n'
import { clipLongText } from '../../../shared/long-text'
import { groupDigits } from '../../../shared/numbers'
import { useRowState } from '../../row-memory/row-memory'
import { useToast } from '../../toast/Toasts'

interface LongTextProps {
  id: string
  text: string
  className?: string
}

/** A text as it was typed; of a huge one the head, until more is asked for. */
export function LongText({ id, text, className }: LongTextProps) {
  const [open, setOpen] = useRowState(`${id}:long-text`, false)
  const notify = useToast()
  const clipped = clipLongText(text)
  if (!clipped) return <p className={className}>{text}</p>

  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => notify('success', t.chat.longText.copied),
      () => notify('error', t.chat.longText.copyFailed),
    )
  return (
    <>
      <p className={className}>
        {open ? text : clipped.head}
        {!open && <span data-find-skip="">…</span>}
      </p>
      <div className="long-text-buttons" data-find-skip="">
        <button
          type="button"
          className="btn quiet small"
          data-chat-more=""
          aria-expanded={open}
          onClick={() => setOpen(!open)}
        >
          {open ? t.chat.longText.less : t.chat.longText.more(groupDigits(clipped.hidden))}
        </button>
        <button type="button" className="btn quiet small" data-chat-copy="" onClick={copy}>
          {t.chat.longText.copy}
        </button>
      </div>
    </>
  )
}
