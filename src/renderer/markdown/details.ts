import { closesFence, type Lines, SUMMARY_CLOSE } from './lines'

interface Details {
  /** The line after the block. */
  next: number
  /** Where the content ends in the line before that one; null when the block is never closed. */
  end: number | null
}

/**
 * Finds the end of the details block whose opening tag was just cut from the line at `start`.
 * Without one it takes all the rest, so a text that was cut off still reads.
 */
export function findEnd({ marks }: Lines, start: number, to: number): Details {
  let depth = 1
  let fence = ''
  for (let at = start; at < to; at++) {
    const mark = marks[at]
    if (!mark) continue
    if (fence !== '') {
      if (closesFence(mark, fence)) fence = ''
    } else if (mark.fence !== '') {
      fence = mark.fence
    } else {
      if (mark.detailsOpen > 0) depth += 1
      if (mark.detailsClose >= 0) depth -= 1
      if (depth === 0) return { next: at + 1, end: mark.detailsClose }
    }
  }
  return { next: to, end: null }
}

/** Takes the first summary out of the lines. `from`: where they start afterwards. */
export function cutSummary(
  lines: Lines,
  from: number,
  to: number,
): { label: string; from: number } {
  const { texts, marks } = lines
  const none = { label: '', from }
  const first = lines.find(from, to, mark => mark.summaryOpen >= 0)
  if (first < 0) return none

  // The tag may end, and the summary close, on a later line.
  const open = marks[first]!.summaryOpen
  let tagEnd = first
  let inner = texts[first]!.indexOf('>', open) + 1
  while (inner === 0) {
    tagEnd += 1
    if (tagEnd === to) return none
    inner = texts[tagEnd]!.indexOf('>') + 1
  }
  const sameLine = texts[tagEnd]!.slice(inner).search(SUMMARY_CLOSE)
  const last = sameLine < 0 ? lines.find(tagEnd + 1, to, mark => mark.summaryClose >= 0) : tagEnd
  if (last < 0) return none
  const end = sameLine < 0 ? marks[last]!.summaryClose : inner + sameLine

  const inside = texts.slice(tagEnd, last + 1)
  inside[last - tagEnd] = texts[last]!.slice(0, end)
  inside[0] = inside[0]!.slice(inner)
  const around = texts[first]!.slice(0, open) + texts[last]!.slice(end + '</summary>'.length)
  lines.set(last, around)
  lines.drop(from, first, last)
  return { label: stripTags(inside.join('\n')), from: from + last - first }
}

function stripTags(html: string): string {
  // Behind the last ">" no tag ends, and looking for its end from every "<" would take for ever.
  const tagged = html.lastIndexOf('>') + 1
  const text = html.slice(0, tagged).replace(/<[^>]*>/g, '') + html.slice(tagged)
  return text.replace(/\s+/g, ' ').trim()
}
