/** A session whose conversation is held. `peekOnly`: the user only looked at it in passing. */
export interface KeptView {
  id: string
  peekOnly: boolean
}

/** How many conversations the window holds, and how many of them may be only peeked at. */
const KEEP_VIEWS = { all: 10, peeked: 4 }

/**
 * Puts the session just seen at the newest end and says which conversations to let go, the longest
 * unseen first. When too many are protected, more than the limit stay.
 */
export function keepViews(
  order: KeptView[],
  seen: KeptView,
  protect: (id: string) => boolean,
  caps = KEEP_VIEWS,
): { order: KeptView[]; drop: string[] } {
  // Once opened, a session stays opened: looking at it in passing later takes nothing back.
  const wasOpened = order.some(view => view.id === seen.id && !view.peekOnly)
  const now = { id: seen.id, peekOnly: seen.peekOnly && !wasOpened }
  let kept = [...order.filter(view => view.id !== seen.id), now]
  const drop: string[] = []

  const shrink = (max: number, counts: (view: KeptView) => boolean) => {
    while (kept.filter(counts).length > max) {
      const oldest = kept.find(view => counts(view) && view !== now && !protect(view.id))
      if (!oldest) return
      kept = kept.filter(view => view !== oldest)
      drop.push(oldest.id)
    }
  }
  shrink(caps.peeked, view => view.peekOnly)
  shrink(caps.all, () => true)
  return { order: kept, drop }
}
