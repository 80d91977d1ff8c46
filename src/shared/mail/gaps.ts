const GAP = /〔[^〔〕\n]+〕/g

/** What the writer leaves to the person, such as 〔date here〕. Each once. */
export function gapsIn(text: string): string[] {
  return [...new Set(text.match(GAP))]
}
