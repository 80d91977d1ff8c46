import { type KeyboardEvent, type RefObject, useRef } from 'react'
import { flushSync } from 'react-dom'
import { keyPlace, matchBinding } from '../../../shared/keymap'
import type { Question } from '../../../shared/session/questions'
import { isTaken } from '../../keys/is-taken'
import { openQuestion } from './question-answers'
import type { useQuestion } from './use-question'

type Answering = Pick<ReturnType<typeof useQuestion>, 'picked' | 'written' | 'choose'>

/**
 * The digits choose an option of the question in which the focus stands, or else of the next one
 * without an answer. They send nothing: after the last choice the focus is on the button that does.
 */
export function useOptionKeys(
  questions: Question[],
  { picked, written, choose }: Answering,
  submit: RefObject<HTMLButtonElement | null>,
) {
  /** The question in which a key has chosen last: with none left to answer, it gets the next one too. */
  const last = useRef(0)

  return (event: KeyboardEvent<HTMLElement>) => {
    const target = event.target as Element
    if (isTaken(event.nativeEvent) || target.closest('input, textarea')) return
    const binding = matchBinding(event, 'inside')
    if (binding?.command !== 'pickOption') return
    const place = keyPlace(binding, event)
    const focused = target.closest<HTMLElement>('[data-question-index]')?.dataset.questionIndex
    const open = openQuestion(questions, picked, written)
    const at = focused ? Number(focused) : open < 0 ? last.current : open
    const question = questions[at]
    const option = question?.options[place]
    if (!question || !option) return
    event.preventDefault()
    // Held down, it would run on through the next questions.
    if (event.repeat) return

    const card = event.currentTarget
    const parts = card.querySelectorAll('[data-question-index]')
    const drawn = parts[at]?.querySelectorAll('[data-question-option]')[place]
    // Of a high card the end is in sight, and its options have the same digits.
    if (drawn && !isInSight(drawn)) {
      parts[at]?.scrollIntoView({ block: 'nearest' })
      drawn.scrollIntoView({ block: 'nearest' })
      return
    }

    last.current = at
    const now = flushSync(() => choose(question, option.label))
    const next = openQuestion(questions, now, written)
    if (next < 0) return submit.current?.focus()
    parts[next]?.scrollIntoView({ block: 'nearest' })
    // The last choice was taken back, and a disabled button lets go of the focus.
    if (target === submit.current) card.focus({ preventScroll: true })
  }
}

function isInSight(option: Element): boolean {
  const view = option.closest('.chat-pane')!.getBoundingClientRect()
  const { top } = option.getBoundingClientRect()
  return top >= view.top - 1 && top < view.bottom
}
