/**
 * Brings a hit to the middle of the box. Says whether that is done: after a move at once, rows that
 * come into view may have moved it again.
 */
export function scrollToHit(box: HTMLElement, target: Range | Element, smooth: boolean): boolean {
  if (target instanceof Range) showInOwnBox(target)
  const hit = target.getBoundingClientRect()
  const view = box.getBoundingClientRect()
  const delta = hit.top + Math.min(hit.height, view.height) / 2 - (view.top + view.height / 2)
  if (Math.abs(delta) <= 2) return true
  if (smooth && !matchMedia('(prefers-reduced-motion: reduce)').matches) {
    box.scrollBy({ top: delta, behavior: 'smooth' })
    return true
  }
  const before = box.scrollTop
  box.scrollTop += delta
  // At either end of the conversation no hit comes to the middle.
  return box.scrollTop === before
}

/** Code and results scroll by themselves. */
function showInOwnBox(range: Range): void {
  const own = range.startContainer.parentElement?.closest('pre')
  if (!own) return
  const hit = range.getBoundingClientRect()
  const view = own.getBoundingClientRect()
  if (hit.top < view.top || hit.bottom > view.bottom) {
    own.scrollTop += hit.top - view.top - view.height / 3
  }
  if (hit.left < view.left || hit.right > view.right) {
    own.scrollLeft += hit.left - view.left - view.width / 3
  }
}
