/** Keys that are pressed in one of these move a caret, a menu or a list of its own, or are written. */
const OWNERS =
  'input, textarea, select, [contenteditable="true"], [data-terminal], aside, [role="menu"], [role="listbox"]'

/** A box that was given the focus by itself, and in which the user has done nothing yet. */
export const LENT = '[data-lent]'

export function hasOwnKeys(target: Element): boolean {
  return target.closest(OWNERS) !== null
}
