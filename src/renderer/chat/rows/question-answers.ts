import { t } from '../../../shared/i18n'
import type { Resolution } from '../../../shared/session/chat-item'
import type { QuestionAnswers } from '../../../shared/session/permission'
import type { Question } from '../../../shared/session/questions'

/** The labels chosen for each question, in the order of choosing. Keys are the questions' texts. */
export type Picked = ReadonlyMap<string, readonly string[]>
/** The free text typed for each question. */
export type Written = ReadonlyMap<string, string>

export function choose(picked: Picked, { question, multiSelect }: Question, label: string): Picked {
  const chosen = picked.get(question) ?? []
  const next = !multiSelect
    ? [label]
    : chosen.includes(label)
      ? chosen.filter(other => other !== label)
      : [...chosen, label]
  return new Map(picked).set(question, next)
}

/** A press on an option is the whole answer where there is nothing else to say. */
export function answersAtOnce(questions: Question[]): boolean {
  return questions.length === 1 && !questions[0]?.multiSelect
}

/** Where only one answer can be given, words take the place of what was chosen before. */
export function overrule(
  picked: Picked,
  { question, multiSelect }: Question,
  text: string,
): Picked {
  if (multiSelect || text.trim() === '' || !picked.has(question)) return picked
  return new Map([...picked].filter(([key]) => key !== question))
}

/** Whether the words on the card count: a choice that was pressed after them is the answer. */
export function countsWritten(question: Question, picked: Picked, written: Written): boolean {
  const isChosen = (picked.get(question.question) ?? []).length > 0
  const hasWords = !!written.get(question.question)?.trim()
  return hasWords && (question.multiSelect || !isChosen)
}

/** All that is lit on the card. Empty as long as nothing is. */
function answerOf(question: Question, picked: Picked, written: Written): string {
  const chosen = picked.get(question.question) ?? []
  const words = countsWritten(question, picked, written)
    ? [written.get(question.question)!.trim()]
    : []
  return [...chosen, ...words].join(', ')
}

/** Null as long as a question has no answer. */
export function answersOf(
  questions: Question[],
  picked: Picked,
  written: Written,
): QuestionAnswers | null {
  return answersWith(questions, picked, written, '')
}

/**
 * `claude` reads nothing but the answers. So a remark is the answer where there is none, or else stands
 * behind the last one.
 */
export function answersWith(
  questions: Question[],
  picked: Picked,
  written: Written,
  remark: string,
): QuestionAnswers | null {
  const words = remark.trim()
  const given = questions.map(question => answerOf(question, picked, written))
  const last = given.includes('') ? -1 : given.length - 1
  const answers = given.map((answer, at) => {
    if (words === '') return answer
    if (answer === '') return words
    return at === last ? `${answer}\n${words}` : answer
  })
  if (answers.includes('')) return null
  return Object.fromEntries(questions.map(({ question }, at) => [question, answers[at]!]))
}

/** The place of the first question that has no answer yet; -1 when none is left. */
export function openQuestion(questions: Question[], picked: Picked, written: Written): number {
  return questions.findIndex(question => answerOf(question, picked, written) === '')
}

/** What a card is called that waits no longer. Nobody is said to have answered who didn't. */
export function settledHead(resolution: NonNullable<Resolution>): string {
  const { answered, resolved } = t.chat.question
  return resolution === 'allow' ? answered : resolved[resolution]
}
