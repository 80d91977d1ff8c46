import { useContext, useEffect, useSyncExternalStore } from 'react'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import type { QuestionAnswers } from '../../../shared/session/permission'
import type { Question } from '../../../shared/session/questions'
import type { WrittenAnswer } from '../../../shared/session/unsent'
import { letGo } from '../../keys/hands-free'
import { useRowState } from '../../row-memory/row-memory'
import { withAnswer } from '../composer/draft'
import { CardDraft, RowServices } from '../row-services'
import { useFreedFocus } from './focus-question'
import {
  answersAtOnce,
  answersOf,
  answersWith,
  choose,
  overrule,
  type Picked,
  type Written,
} from './question-answers'

const NOTHING = new Map<string, never>()

const pickedKey = (id: string) => `${id}:picked`

function writtenFor(requestId: string, written: WrittenAnswer[]): Written {
  const own = written.filter(each => each.requestId === requestId)
  return new Map(own.map(({ question, text }) => [question, text]))
}

/**
 * The answers of a card, with what was written in the box beside it. Null as long as one is missing.
 * `memory`: that of its conversation.
 */
export function answersBeside(
  { id, requestId, questions }: ChatItemOf<'question'>,
  memory: ReadonlyMap<string, unknown>,
  written: WrittenAnswer[],
  words: string,
): QuestionAnswers | null {
  const picked = (memory.get(pickedKey(id)) as Picked | undefined) ?? NOTHING
  return answersWith(questions, picked, writtenFor(requestId, written), words)
}

/** What a card of questions knows and does, however it is drawn. */
export function useQuestion(item: ChatItemOf<'question'>) {
  const { id, requestId, questions, resolution } = item
  const { onAnswerQuestions } = useContext(RowServices)
  const [picked, setPicked] = useRowState<Picked>(pickedKey(id), NOTHING)
  const draft = useContext(CardDraft)
  const all = useSyncExternalStore(draft.subscribe, () => draft.get().written)
  const written = writtenFor(requestId, all)
  const answers = answersOf(questions, picked, written)

  useFreedFocus(resolution !== null)

  const keep = (question: string, text: string) =>
    draft.change(now => withAnswer(now, { requestId, question, text }))
  useEffect(() => {
    // Only now that the conversation holds the answer.
    if (item.answers) for (const question of written.keys()) keep(question, '')
  })

  const answer = (given: QuestionAnswers) => {
    letGo()
    onAnswerQuestions(requestId, given)
  }
  return {
    picked,
    written,
    /** Null as long as one is missing. */
    answers,
    /** Sends nothing. Answers all that is chosen now. */
    choose(question: Question, label: string): Picked {
      const next = choose(picked, question, label)
      setPicked(next)
      return next
    },
    /** A press, which is the whole answer where there is only one choice to make. */
    press(question: Question, label: string) {
      const next = choose(picked, question, label)
      setPicked(next)
      if (!answersAtOnce(questions)) return
      const given = answersOf(questions, next, NOTHING)
      if (given) answer(given)
    },
    write(question: Question, text: string) {
      keep(question.question, text)
      setPicked(overrule(picked, question, text))
    },
    send() {
      if (answers) answer(answers)
    },
  }
}
