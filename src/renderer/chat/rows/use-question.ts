import { useContext } from 'react'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import type { QuestionAnswers } from '../../../shared/session/permission'
import type { Question } from '../../../shared/session/questions'
import { letGo } from '../../keys/hands-free'
import { useRowState } from '../../row-memory/row-memory'
import { RowServices } from '../row-services'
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
const writtenKey = (id: string) => `${id}:other`

/**
 * The answers of a card, with what was written in the box beside it. Null as long as one is missing.
 * `memory`: that of its conversation.
 */
export function answersBeside(
  { id, questions }: ChatItemOf<'question'>,
  memory: ReadonlyMap<string, unknown>,
  words: string,
): QuestionAnswers | null {
  const picked = (memory.get(pickedKey(id)) as Picked | undefined) ?? NOTHING
  const written = (memory.get(writtenKey(id)) as Written | undefined) ?? NOTHING
  return answersWith(questions, picked, written, words)
}

/** What a card of questions knows and does, however it is drawn. */
export function useQuestion({ id, requestId, questions, resolution }: ChatItemOf<'question'>) {
  const { onAnswerQuestions } = useContext(RowServices)
  const [picked, setPicked] = useRowState<Picked>(pickedKey(id), NOTHING)
  const [written, setWritten] = useRowState<Written>(writtenKey(id), NOTHING)
  const answers = answersOf(questions, picked, written)

  useFreedFocus(resolution !== null)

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
      setWritten(new Map(written).set(question.question, text))
      setPicked(overrule(picked, question, text))
    },
    send() {
      if (answers) answer(answers)
    },
  }
}
