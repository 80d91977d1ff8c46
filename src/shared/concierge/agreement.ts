/** `claude` ends the reply in which the spec is agreed with this mark. */
export const CONCIERGE_AGREED = '[[vantrel:spec-agreed]]'

/** A reply as it is shown. */
export function withoutAgreement(text: string): string {
  return text.includes(CONCIERGE_AGREED) ? text.replaceAll(CONCIERGE_AGREED, '').trimEnd() : text
}
