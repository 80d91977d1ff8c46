import { isModalOpen } from '../modal/open-dialogs'
import { isComposing } from './is-composing'

/** A dialog, the text being composed or an earlier listener has the key: the window leaves it alone. */
export function isTaken(event: KeyboardEvent): boolean {
  return isModalOpen() || event.defaultPrevented || isComposing(event)
}
