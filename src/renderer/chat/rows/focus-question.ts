import { useEffect } from 'react'
import { letGo } from '../../keys/hands-free'

const OPEN = '[data-chat="question"]:not(.settled)'

/**
 * For whoever is led to a question, or steps back to it: from there the digits choose, and the next Tab is on
 * the first choice. Null when none is drawn.
 */
export function focusQuestion(within: ParentNode = document): HTMLElement | null {
  const question = [...within.querySelectorAll<HTMLElement>(OPEN)].at(-1) ?? null
  if (!question?.contains(document.activeElement)) question?.focus({ preventScroll: true })
  return question
}

/** Withdrawn, or answered elsewhere: the focus would stay on something that is over. */
export function useFreedFocus(settled: boolean): void {
  useEffect(() => {
    if (settled && document.activeElement?.matches('[data-chat="question"]')) letGo()
  }, [settled])
}
