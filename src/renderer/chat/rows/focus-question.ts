import { useEffect } from 'react'
import { handsFree, letGo } from '../../keys/hands-free'

const OPEN = '[data-chat="question"]:not(.settled)'

/**
 * The next Tab is on the first choice. None has the focus at once: the Enter that opened the session
 * would be an answer.
 */
export function focusQuestion(within: ParentNode = document): HTMLElement | null {
  const question = within.querySelector<HTMLElement>(OPEN)
  if (!question?.contains(document.activeElement)) question?.focus({ preventScroll: true })
  return question
}

/** A question has the hands that nobody else needs, until it is settled. */
export function useQuestionFocus(settled: boolean): void {
  useEffect(() => {
    if (settled) return
    if (handsFree()) focusQuestion()
    return () => {
      // Withdrawn, or answered elsewhere: the hands would stay on something that is over.
      if (document.activeElement?.matches('[data-chat="question"]')) letGo()
    }
  }, [settled])
}
