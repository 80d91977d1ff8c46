import { FocusPage } from '../focus/FocusPage'

/** The page of the session on the screen, in the new layout. */
export function SessionInside() {
  return <FocusPage />
}
