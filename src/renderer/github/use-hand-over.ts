import { hasComposer } from '../../shared/session/screen-rules'
import { useDrafts } from '../session/drafts'
import { useShownCard } from '../session/use-focused'
import { useDispatch } from '../store/use-store'

/** Adds a text to what the user is writing, and sends nothing. */
export type HandOver = (text: string) => void

/**
 * Null unless a session is open that can be written to, and works in the repository of what is read:
 * another one would look for the comment's file in vain.
 */
export function useHandOver(atHome: boolean): HandOver | null {
  const card = useShownCard()
  const drafts = useDrafts()
  const dispatch = useDispatch()
  if (!atHome || !card || !hasComposer(card)) return null
  return text => {
    drafts.of(card.sessionId).insert(text)
    // Behind a drawer that covers the window nobody would see where it went.
    dispatch({ type: 'githubWide', wide: false })
  }
}
