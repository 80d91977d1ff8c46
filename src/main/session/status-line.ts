import type { CardData, StatusKind } from '../../shared/session/card'

/** The line and what it is about change together. Without a line the card says nothing. */
export function setStatus(card: CardData, line = '', kind: StatusKind = 'stopped'): void {
  card.statusLine = line
  card.statusKind = line === '' ? null : kind
}
