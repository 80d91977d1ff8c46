import { commentHead } from '../../shared/github/pr-fixes'
import { t } from '../../shared/i18n'
import { placeOf } from '../../shared/review/prompts'
import { shortId } from '../../shared/session/heading'
import type { PrWatch } from '../../shared/team/pr-watch'
import type { PrAuthor } from '../github/graphql-answer'
import type { PrWatchRead } from '../github/pr-readers'

interface WatchStep {
  /** What the team's manager should know; null for nothing. */
  text: string | null
  /** How the pull request ended. */
  outcome: 'merged' | 'closed' | null
  /** What counts as told, once the text has been delivered. */
  memo: Pick<PrWatch, 'mergeable' | 'seen'>
}

/** `siblings`: what else the team has reported on the same base. */
export function stepPrWatch(watch: PrWatch, read: PrWatchRead, siblings: PrWatch[]): WatchStep {
  const { prWatch, conflict } = t.prompt.team
  const { pr, base, mergeable, seen } = watch
  const member = shortId(watch.memberId)
  const memo = { mergeable: stateAfter(mergeable, read.mergeable), seen: allSeen(seen, read) }
  if (read.state === 'MERGED') {
    const text = [prWatch.merged(pr, base, member), ...baseMoved(base, siblings)].join('\n\n')
    return { text, outcome: 'merged', memo }
  }
  if (read.state === 'CLOSED') {
    return { text: prWatch.closed(pr, base, member), outcome: 'closed', memo }
  }
  const isConflict = mergeable === 'MERGEABLE' && memo.mergeable === 'CONFLICTING'
  const reviews = seen === null ? [] : reviewNews(pr, new Set(seen), read)
  const parts = [
    ...(isConflict ? [conflict.warn(pr, base, member)] : []),
    ...reviews,
    ...(reviews.length > 0 ? [prWatch.tell(member)] : []),
  ]
  return { text: parts.join('\n\n') || null, outcome: null, memo }
}

/** GitHub often hasn't worked it out yet. */
export function stateAfter(known: PrWatch['mergeable'], read: string): PrWatch['mergeable'] {
  return read === 'MERGEABLE' || read === 'CONFLICTING' ? read : known
}

function allSeen(seen: string[] | null, read: PrWatchRead): string[] {
  const ids = [...read.changesRequested, ...read.threads].map(({ id }) => id)
  return [...new Set([...(seen ?? []), ...ids])]
}

export function baseMoved(base: string, siblings: PrWatch[]): string[] {
  if (siblings.length === 0) return []
  const { prWatch } = t.prompt.team
  const lines = siblings
    .toSorted((a, b) => a.pr - b.pr)
    .map(({ pr, memberId }) => prWatch.baseMovedPr(pr, shortId(memberId)))
  return [[prWatch.baseMoved(base), ...lines].join('\n')]
}

/** The threads of a new change request stand below it, all others for themselves. */
function reviewNews(pr: number, seen: Set<string>, read: PrWatchRead): string[] {
  const { prWatch } = t.prompt.team
  const requests = read.changesRequested.filter(({ id }) => !seen.has(id))
  const threads = read.threads.filter(({ id, ai }) => !ai && !seen.has(id))
  const isOf = (thread: PrWatchRead['threads'][number]) =>
    requests.some(({ id }) => id === thread.reviewId)
  const lineOf = ({ path, line, author, body }: PrWatchRead['threads'][number]) =>
    prWatch.thread(placeOf(path, line), nameOf(author), commentHead(body))

  const ofRequests = requests.flatMap(({ id, author, body }) => [
    prWatch.review(nameOf(author), commentHead(body)),
    ...threads.filter(({ reviewId }) => reviewId === id).map(thread => `  ${lineOf(thread)}`),
  ])
  const loose = threads.filter(thread => !isOf(thread)).map(lineOf)
  return [
    ...(requests.length > 0
      ? [[prWatch.changes(pr, requests.length), ...ofRequests].join('\n')]
      : []),
    ...(loose.length > 0 ? [[prWatch.threads(pr, loose.length), ...loose].join('\n')] : []),
  ]
}

function nameOf({ login, bot }: PrAuthor): string {
  const { prWatch } = t.prompt.team
  return `${login || '?'}${bot ? prWatch.bot : prWatch.human}`
}
