import { type KeyboardEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { keyPlace, matchBinding } from '../../../shared/keymap'
import type { Question } from '../../../shared/session/questions'
import { isSubmit } from '../../keys/is-submit'
import { isTaken } from '../../keys/is-taken'
import { openQuestion } from './question-answers'
import type { useQuestion } from './use-question'

type Answering = Pick<ReturnType<typeof useQuestion>, 'picked' | 'written' | 'choose' | 'send'>

/**
 * The keys of a card that has the focus. The digits choose an option of the question in which it stands, or
 * else of the next one without an answer, and send nothing: that is for Enter, on the card itself.
 */
export function useOptionKeys(questions: Question[], { picked, written, choose, send }: Answering) {
  /** The question in which a key has chosen last; -1 before that. */
  const [last, setLast] = useState(-1)
  const open = openQuestion(questions, picked, written)
  // One with several answers may get more of them.
  const stays = open < 0 || questions[last]?.multiSelect
  /** The question that hears the digits while none has the focus. */
  const next = stays ? Math.max(last, 0) : open

  const onKey = (event: KeyboardEvent<HTMLElement>) => {
    const card = event.currentTarget
    const target = event.target as Element
    if (isTaken(event.nativeEvent)) return
    if (isSubmit(event.nativeEvent) || (event.key === 'Enter' && target === card)) {
      // On a button ⌘⏎ would press that too.
      event.preventDefault()
      if (!event.repeat) send()
      return
    }
    // Between two words, it would scroll.
    if (event.key === ' ' && target === card) event.preventDefault()
    if (target.closest('input, textarea')) return
    const binding = matchBinding(event, 'inside')
    if (binding?.command !== 'pickOption') return
    const place = keyPlace(binding, event)
    const focused = target.closest<HTMLElement>('[data-question-index]')?.dataset.questionIndex
    const at = focused ? Number(focused) : next
    const question = questions[at]
    const option = question?.options[place]
    if (!question || !option) return
    event.preventDefault()
    // Held down, it would run on through the next questions.
    if (event.repeat) return

    const parts = card.querySelectorAll('[data-question-index]')
    const drawn = parts[at]?.querySelectorAll('[data-question-option]')[place]
    // Of a high card the end is in sight, and its options have the same digits.
    if (drawn && !isInSight(drawn)) {
      parts[at]?.scrollIntoView({ block: 'nearest' })
      drawn.scrollIntoView({ block: 'nearest' })
      return
    }

    const now = flushSync(() => {
      setLast(at)
      return choose(question, option.label)
    })
    card.focus({ preventScroll: true })
    parts[openQuestion(questions, now, written)]?.scrollIntoView({ block: 'nearest' })
  }

  return { next, onKey }
}

/** One that is cut off at the edge can still be read. */
function isInSight(option: Element): boolean {
  const view = option.closest('.chat-pane')!.getBoundingClientRect()
  const { top, height } = option.getBoundingClientRect()
  const middle = top + height / 2
  return middle >= view.top && middle < view.bottom
}
