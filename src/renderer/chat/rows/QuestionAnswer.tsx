import type { ChatItemOf } from '../../../shared/session/chat-item'
import { choicesIn, type Question } from '../../../shared/session/questions'
import type { Written } from './question-answers'

interface QuestionAnswerProps {
  item: ChatItemOf<'question'>
  question: Question
  written: Written
}

/** What was answered to one question of a settled card. */
export function QuestionAnswer({ item, question, written }: QuestionAnswerProps) {
  const { answers, resolution } = item
  const text = written.get(question.question)
  return (
    <>
      {resolution === 'stale' && !answers ? (
        // It can still be answered in words.
        <span className="ask-answer muted">{choicesIn(question)}</span>
      ) : (
        <b className="ask-answer">{answerTo(answers, question.question)}</b>
      )}
      {/* Its process ended first: this reached nobody, and stands nowhere else. */}
      {!answers && text?.trim() && <span className="ask-answer muted">{text}</span>}
    </>
  )
}

function answerTo(answers: Record<string, string> | null, question: string): string {
  // The text comes from a model, and might be the name of something that every object has.
  return answers && Object.hasOwn(answers, question) ? answers[question] || '—' : '—'
}
