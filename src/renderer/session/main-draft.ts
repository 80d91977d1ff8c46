import { createContext, useContext } from 'react'
import { Draft, type DraftState } from '../chat/composer/draft'

export const MainDraftContext = createContext<Draft | null>(null)

/**
 * What the user writes to the sessions: one for all of them, so that a text goes along from one to
 * the next. Whoever has something to add to it says `insert`.
 */
export function useMainDraft(): Draft {
  const draft = useContext(MainDraftContext)
  if (!draft) throw new Error('This is drawn outside of the window’s root')
  return draft
}

const KEPT = 'draft'

/** For a page that is about to load itself anew: it must not lose what the user is writing. */
export function keepDraft(draft: Draft): void {
  const state = draft.get()
  // Their previews can be larger than what may be kept.
  const attached = state.attached.map(file => ({ ...file, url: null }))
  sessionStorage.setItem(KEPT, JSON.stringify({ ...state, attached }))
}

/** The draft of a new page, with what was kept for it. */
export function openDraft(): Draft {
  const draft = new Draft()
  const kept = sessionStorage.getItem(KEPT)
  sessionStorage.removeItem(KEPT)
  if (kept !== null) draft.change(() => JSON.parse(kept) as DraftState)
  return draft
}
