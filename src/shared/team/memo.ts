import { fmtClock } from '../accounts/usage'
import { t } from '../i18n'
import { shorten } from '../long-text'
import { groupDigits } from '../numbers'

/** An open commitment of a manager, as its card shows it. */
export interface MemoView {
  no: number
  text: string
  with: string | null
  due: string | null
  source: 'human' | 'ai'
  createdAt: number
  replyTo: string | null
}

/** A longer text is shown by its head, and read whole with a command. */
export const MEMO_MAX_CHARS = 2000
export const MEMO_MAX_TAG_CHARS = 200

/** One commitment as a line: for the manager itself, and for the user who looks at its team. */
export function memoLine(memo: MemoView): string {
  const { no, source, createdAt, text, replyTo } = memo
  const long = text.length > MEMO_MAX_CHARS
  return t.rebuild.memo.line({
    no,
    source,
    at: fmtClock(createdAt),
    text: long ? text.slice(0, MEMO_MAX_CHARS) : text,
    total: long ? groupDigits(text.length) : null,
    with: cutTag(memo.with),
    due: cutTag(memo.due),
    replyTo,
  })
}

function cutTag(tag: string | null): string | null {
  return tag === null ? null : shorten(tag, MEMO_MAX_TAG_CHARS)
}
