import type { EarlierWords } from './earlier-words'

const ATTRIBUTION = /^(?:On .+wrote:|\d{4}年\d{1,2}月\d{1,2}日.*:)$/
/** Mail programs break a long one into so many lines. */
const ATTRIBUTION_LINES = 3
/** Empty lines below it. More of them would be looked through again at each quotation. */
const ATTRIBUTION_GAP = 3
const TIME = /\d:\d\d/

/**
 * Takes away what a mail quotes of earlier ones: they stand in the thread themselves. What was handed on
 * from elsewhere stays, and so does what only looks like a quotation, as a program's output. An answer may
 * stand above, between or below it. `omitted`: how many lines went.
 */
export function trimQuoted(body: string, earlier: EarlierWords): { text: string; omitted: number } {
  const lines = body.split('\n')
  const kept: string[] = []
  for (let at = 0; at < lines.length; ) {
    const from = at
    while (lines[at]?.startsWith('>')) at++
    const quotation = lines.slice(from, at)
    if (quotation.length === 0) {
      kept.push(lines[at++]!)
      continue
    }
    const held = earlier.hold(quotation)
    if (held.every(Boolean)) dropAttribution(kept)
    kept.push(...quotation.filter((_, line) => !held[line]))
  }
  return { text: kept.join('\n').trim(), omitted: lines.length - kept.length }
}

/** Takes the line that begins a quotation from the end of what stands above it. */
function dropAttribution(above: string[]): void {
  let end = above.length
  for (let gap = 0; gap < ATTRIBUTION_GAP && above[end - 1]?.trim() === ''; gap++) end--
  for (let count = 1; count <= Math.min(ATTRIBUTION_LINES, end); count++) {
    const words = above.slice(end - count, end).map(line => line.trim())
    const line = words.join(' ')
    // "On Monday I was ill." above "Ken wrote:" is no such line.
    if (!ATTRIBUTION.test(line) || (count > 1 && !TIME.test(line))) continue
    above.length = end - count
    return
  }
}
