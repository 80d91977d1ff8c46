import { createContext, useContext } from 'react'
import type { Draft } from '../chat/composer/draft'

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
