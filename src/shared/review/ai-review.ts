import { inEveryLocale } from '../i18n'

/** Ends every review and thread that the application writes: the author is the person's own account. */
export const AI_REVIEW_MARK = '<!-- vantrel:ai-review -->'

export function isAiReviewBody(body: string): boolean {
  if (body.includes(AI_REVIEW_MARK)) return true
  // Reviews from before the mark existed begin with a heading instead.
  return inEveryLocale(d => d.aiReview.legacyHead).some(
    head => head !== '' && body.startsWith(head),
  )
}

/** A body as people and sessions read it. */
export function stripAiReviewMark(body: string): string {
  return body.includes(AI_REVIEW_MARK) ? body.replaceAll(AI_REVIEW_MARK, '').trimEnd() : body
}

/** Old threads carry no mark of their own; the review they belong to tells. */
export function isAiThread(comment: string | undefined, review: string | undefined): boolean {
  return isAiReviewBody(comment ?? '') || isAiReviewBody(review ?? '')
}

const LENSES = ['correctness', 'request', 'design']
const RULE_SEAT = /^rule:[a-z0-9][a-z0-9-]{0,63}$/

export function isAiSeat(value: unknown): value is string {
  return typeof value === 'string' && (LENSES.includes(value) || RULE_SEAT.test(value))
}
