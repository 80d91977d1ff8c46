import { t } from '../i18n'
import type { SessionEvent } from '../session/events'
import { type Exchange, newestWithin } from './exchanges'
import { type MemoView, memoLines, memoTag } from './memo'

// A manager's conversation that grew long goes on in a new one. That begins with what the application
// itself has written down, and not with a summary.

const FULL_PERCENT = 50
const RECENT_MAX_CHARS = 20_000

export function isConversationFull(percent: number | null, compacted: boolean): boolean {
  return compacted || (percent !== null && percent > FULL_PERCENT)
}

/**
 * An opening may be too long by itself. Before somebody has written again, the next one would be no
 * shorter.
 */
export function justRebuilt(events: SessionEvent[]): boolean {
  const last = events.findLast(({ kind }) =>
    ['context_rebuilt', 'user_echo', 'team_message'].includes(kind),
  )
  return last?.kind === 'context_rebuilt'
}

/** What the team book knows of a manager: its contract and the assignments, and their lines. */
export interface RebuildHead {
  text: string
  rows: string[]
}

/** `missing`: lines that must stand in the opening and don't. It is worth nothing then. */
export function composeRebuild(
  head: RebuildHead,
  memos: MemoView[],
  exchanges: Exchange[],
): { text: string; missing: string[] } {
  const texts = t.rebuild.prompt
  const promised = memos.length > 0 ? memoLines(memos) : [texts.memosEmpty]
  const recent = newestWithin(
    exchanges.map(exchangeText),
    RECENT_MAX_CHARS,
    text => `${text.slice(0, RECENT_MAX_CHARS)}…`,
  )
  const text = [
    texts.lead,
    head.text,
    [texts.memosHead, ...promised].join('\n'),
    texts.recentHead,
    ...(recent.length > 0 ? recent : [texts.recentNone]),
    texts.history,
    texts.close,
  ].join('\n\n')
  const required = [...head.rows, ...memos.map(({ no }) => memoTag(no))]
  return { text, missing: required.filter(line => !text.includes(line)) }
}

function exchangeText({ who, ask, reply }: Exchange): string {
  const { recentAsk, recentReply, recentNoReply } = t.rebuild.prompt
  return [recentAsk(who), ask.trim(), recentReply, reply?.trim() || recentNoReply].join('\n')
}
