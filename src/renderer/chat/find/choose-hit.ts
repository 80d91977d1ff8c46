import type { ChatHit } from '../../../shared/chat-search'
import type { GrowingList } from '../../../shared/growing-list'
import type { ChatItem } from '../../../shared/session/chat-item'

/** Searched again, a hit is another object. */
export function isSameHit(a: ChatHit | null, b: ChatHit | null): boolean {
  return a?.itemId === b?.itemId && a?.nth === b?.nth
}

/** After more rows came: the same hit, however many there are now. */
export function sameHit(hits: ChatHit[], before: ChatHit, index: number): number {
  const found = hits.findIndex(hit => isSameHit(hit, before))
  return found >= 0 ? found : Math.min(index, hits.length - 1)
}

/** For a new text: the first one from the item at the top of the view on, else the first of all. */
export function hitFrom(hits: ChatHit[], place: number): number {
  return Math.max(
    0,
    hits.findIndex(hit => hit.at >= place),
  )
}

/** For a text that is known to have been said: the last time that somebody says it. */
export function lastSaid(hits: ChatHit[], items: GrowingList<ChatItem>): number {
  const said = hits.findLastIndex(({ at }) => {
    const kind = items.at(at)?.kind
    return kind === 'assistant' || kind === 'user' || kind === 'team-letter'
  })
  return said >= 0 ? said : hits.length - 1
}
