import type { ChatHit } from '../../../shared/chat-search'
import { paint, rangesIn, unpaint } from './find-dom'

const SEARCHABLE = '[data-find-item]:not([data-find-skip])'
/** On the row whose hit can't be shown itself. */
const OUTLINED = 'data-find-row'

/**
 * Paints the hits among the drawn rows, and opens the boxes around the current one. Answers where that
 * is: its text, else the row that hides it, or null when neither is drawn.
 */
export function paintHits(
  column: Element,
  query: string,
  current: ChatHit | null,
): Range | Element | null {
  const all: Range[] = []
  let range: Range | null = null
  let row: Element | null = null
  for (const element of column.querySelectorAll(SEARCHABLE)) {
    const found = rangesIn(element, query)
    for (const one of found) all.push(one)
    if (current && element.getAttribute('data-find-item') === current.itemId) {
      if (current.reveal !== 'clipped') range = found[current.nth] ?? null
      if (!range && current.reveal !== 'open') row = element.firstElementChild
    }
  }
  outline(column, row)
  if (range) openAround(range)
  paint(all, range)
  return range ?? row
}

export function unpaintHits(column: Element): void {
  outline(column, null)
  unpaint()
}

function outline(column: Element, row: Element | null): void {
  column.querySelector(`[${OUTLINED}]`)?.removeAttribute(OUTLINED)
  row?.setAttribute(OUTLINED, '')
}

function openAround(range: Range): void {
  const closed = 'details:not([open])'
  let box = range.startContainer.parentElement?.closest(closed)
  while (box) {
    box.setAttribute('open', '')
    box = box.closest(closed)
  }
}
