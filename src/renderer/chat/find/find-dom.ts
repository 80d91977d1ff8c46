import { findInText } from '../../../shared/fold-text'

/** No hit reaches from one of these into another. */
const BLOCK = 'p, li, td, th, pre, h1, h2, h3, h4, h5, h6, summary, blockquote, div, button'
/** Words on the screen that the data doesn't have. */
const SKIP = '[data-find-skip]'

const ALL = 'vantrel-find'
const CURRENT = 'vantrel-find-current'

/** The places of a text within an element, in the order in which they are read. */
export function rangesIn(element: Element, query: string): Range[] {
  const nodes: Text[] = []
  /** Where each node begins in the text below. */
  const starts: number[] = []
  let text = ''
  let block: Element | null = null
  const walker = document.createTreeWalker(
    element,
    NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT,
    node => {
      if (node instanceof Text) return NodeFilter.FILTER_ACCEPT
      return (node as Element).matches(SKIP) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_SKIP
    },
  )
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const around = node.parentElement!.closest(BLOCK)
    if (around !== block && nodes.length > 0) text += '\n'
    block = around
    nodes.push(node)
    starts.push(text.length)
    text += node.data
  }

  let at = 0
  return findInText(text, query).map(([start, end]) => {
    const range = document.createRange()
    while ((starts[at + 1] ?? Infinity) <= start) at += 1
    range.setStart(nodes[at]!, Math.min(start - starts[at]!, nodes[at]!.length))
    while ((starts[at + 1] ?? Infinity) < end) at += 1
    range.setEnd(nodes[at]!, Math.min(end - starts[at]!, nodes[at]!.length))
    return range
  })
}

/** Marks the hits without touching an element of the page. */
export function paint(all: Range[], current: Range | null): void {
  // Older engines can't; the count and the way to each hit work without it.
  if (!CSS.highlights) return
  CSS.highlights.set(ALL, highlight(all))
  if (current) CSS.highlights.set(CURRENT, highlight([current], 1))
  else CSS.highlights.delete(CURRENT)
}

export function unpaint(): void {
  CSS.highlights?.delete(ALL)
  CSS.highlights?.delete(CURRENT)
}

function highlight(ranges: Range[], priority = 0): Highlight {
  const made = new Highlight()
  made.priority = priority
  for (const range of ranges) made.add(range)
  return made
}
