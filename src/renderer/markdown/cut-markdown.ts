import { findEnd } from './details'
import { closesFence, Lines } from './lines'
import { listMarkOf } from './lists'

/** It may belong to what stands before the blank line. */
const GOES_ON = /^(?:$|\s|[-*+]\s|[0-9]+[.)]\s)/

/**
 * Cuts a long text between its blocks, into parts of at least so many lines. Read one by one they are
 * the same blocks: a text of 20,000 lines needs a second for all of them.
 */
export function cutMarkdown(text: string, atLeast: number): string[] {
  const lines = new Lines(text)
  const { texts, marks } = lines
  const parts: string[] = []
  let from = 0
  for (let at = 0; at < texts.length; at++) {
    const item = listMarkOf(texts[at]!)
    // An item may begin with a fence.
    const mark = item ? new Lines(texts[at]!.slice(item.width)).marks[0] : marks[at]
    if (mark && mark.fence !== '') {
      const end = lines.find(at + 1, texts.length, next => closesFence(next, mark.fence))
      if (end < 0) break
      at = end
    } else if (mark && mark.detailsOpen > 0) {
      at = findEnd(lines, at + 1, texts.length).next - 1
    } else if (
      at - from >= atLeast &&
      texts[at]?.trim() === '' &&
      !GOES_ON.test(texts[at + 1] ?? '')
    ) {
      parts.push(lines.join(from, at))
      from = at + 1
    }
  }
  parts.push(lines.join(from, texts.length))
  return parts
}
