import { isModalOpen } from '../modal/open-dialogs'

/** Nobody on the page is in use, so something may take the focus by itself. */
export function handsFree(): boolean {
  if (isModalOpen() || document.activeElement !== document.body) return false
  // A held mouse button may be about to select something.
  if (document.querySelector(':active')) return false
  // Focusing a text field would drop what the user is about to copy.
  return document.getSelection()?.isCollapsed !== false
}

/** What was pressed is about to go, and must not keep what comes next from taking the focus. */
export function letGo(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}
