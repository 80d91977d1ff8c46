import { fmtClock } from '../accounts/usage'
import { t } from '../i18n'
import { shorten } from '../long-text'
import { groupDigits } from '../numbers'
import { newestWithin } from './exchanges'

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
const MEMO_MAX_CHARS = 2000
const MEMO_MAX_TAG_CHARS = 200

/** As much of a commitment as the card of its manager shows. */
const MEMO_CARD_CHARS = 200

export function memoOnCard(memo: MemoView): MemoView {
  return {
    ...memo,
    text: shorten(memo.text, MEMO_CARD_CHARS),
    with: cutTag(memo.with),
    due: cutTag(memo.due),
  }
}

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

const LINES_MAX_CHARS = 30_000

/** What stands for a commitment wherever its text has no room. */
export function memoTag(no: number): string {
  return `[M${no}]`
}

/**
 * Open commitments for a prompt, oldest first. The newest keep their text; all that don't fit are
 * named in one line before them.
 */
export function memoLines(memos: MemoView[]): string[] {
  const shown = newestWithin(memos.map(memoLine), LINES_MAX_CHARS, line => line)
  const older = memos.slice(0, memos.length - shown.length)
  if (older.length === 0) return shown
  const tags = older.map(({ no }) => memoTag(no)).join(' ')
  return [t.rebuild.memo.folded(tags, older.length), ...shown]
}

function cutTag(tag: string | null): string | null {
  return tag === null ? null : shorten(tag, MEMO_MAX_TAG_CHARS)
}
