import type { CardData } from '../../shared/session/card'

/**
 * The repository whose account the foot shows: that of the session on the screen, whatever the list is
 * filtered by; else the only one there is, or the one that is chosen. Of several it picks none.
 */
export function footRepoPath(
  cards: CardData[],
  focusedId: string | null,
  repo: string,
): string | null {
  const shown = cards.find(card => card.sessionId === focusedId)
  if (shown) return shown.repoPath
  const single = cards.every(card => card.repo === cards[0]?.repo)
  return (single ? cards[0] : cards.find(card => card.repo === repo))?.repoPath ?? null
}
