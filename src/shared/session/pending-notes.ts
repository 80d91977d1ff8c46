import { t } from '../i18n'
import type { CardData, PendingNote } from './card'
import { gistOf } from './heading'

const PREVIEW_MAX = 120

/**
 * Held notes go out as one instruction: a second one would interrupt the turn that the first began.
 */
export function joinPending(notes: PendingNote[]): string {
  if (notes.length === 1) return notes[0]?.text ?? ''
  return notes.map((note, index) => `${index + 1}. ${note.text}`).join('\n\n')
}

/** The one line that a card shows for its held notes. */
export function pendingPreview(notes: Pick<PendingNote, 'text'>[]): string | null {
  const [first] = notes
  if (!first) return null
  return gistOf(first.text, PREVIEW_MAX)
}

/** Why held notes can't be run now; null when they can. */
export function pendingRunBlock(card: Pick<CardData, 'state' | 'preparing'>): string | null {
  if (card.state === 'running' || card.state === 'starting') return t.pending.blockRunning
  return card.preparing ? t.pending.blockPreparing : null
}
