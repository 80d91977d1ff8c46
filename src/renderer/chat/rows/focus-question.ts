/**
 * The next Tab is on the first choice. None has the focus at once: the Enter that opened the session
 * would be an answer.
 */
export function focusQuestion(): void {
  const open = document.querySelector<HTMLElement>('.ask-card:not(.settled)')
  open?.focus({ preventScroll: true })
}
