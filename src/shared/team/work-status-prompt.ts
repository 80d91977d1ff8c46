import { fmtClock } from '../accounts/usage'
import { t } from '../i18n'
import { type Exchange, newestWithin } from './exchanges'
import { type LedgerRow, ledgerText } from './ledger'
import { type MemoView, memoLines } from './memo'

const EXCHANGES_MAX_CHARS = 20_000

interface WorkStatusMaterial {
  ledger: LedgerRow[]
  memos: MemoView[]
  exchanges: Exchange[]
  now: number
}

/** Asks a side run for what only the manager's conversation tells of the team's work. */
export function buildWorkStatusPrompt({
  ledger,
  memos,
  exchanges,
  now,
}: WorkStatusMaterial): string {
  const text = t.prompt.workStatus
  const section = (head: string, lines: string) => `${head}\n${lines || text.none}`
  // An exchange keeps its number when older ones are left out: the answer names it by that.
  const blocks = exchanges.map(({ who, ask, reply }, index) =>
    text.exchange(index + 1, who, ask.trim(), reply?.trim() || text.none),
  )
  return [
    text.head,
    text.now(fmtClock(now)),
    section(text.ledger, ledgerText(ledger)),
    section(text.memos, memoLines(memos).join('\n')),
    section(text.exchanges, newestWithin(blocks, EXCHANGES_MAX_CHARS).join('\n\n')),
  ].join('\n\n')
}
