/** `claude` ends the reply in which the spec is agreed with this mark. */
export const CONCIERGE_AGREED = '[[vantrel:spec-agreed]]'

/**
 * Whether a reply agrees on the spec. `claude` is asked for the mark on its last line; anywhere else it
 * may only quote it, from an issue that a stranger wrote.
 */
export function isAgreement(text: string): boolean {
  const end = text.trimEnd()
  return end.slice(end.lastIndexOf('\n') + 1).includes(CONCIERGE_AGREED)
}

/** A reply as it is shown. */
export function withoutAgreement(text: string): string {
  return text.includes(CONCIERGE_AGREED) ? text.replaceAll(CONCIERGE_AGREED, '').trimEnd() : text
}
