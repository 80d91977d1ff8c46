import { useContext } from 'react'
import { t } from '../../../shared/i18n'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import type { QuestionAnswers } from '../../../shared/session/permission'
import type { Question } from '../../../shared/session/questions'
import { letGo } from '../../keys/hands-free'
import { isSubmit } from '../../keys/is-submit'
import { Inlines, MarkdownBlocks } from '../../markdown/Markdown'
import { toBlocks } from '../../markdown/to-blocks'
import { toInlines } from '../../markdown/to-inlines'
import { useRowState } from '../../row-memory/row-memory'
import { QuestionBrief, RowServices } from '../row-services'
import { useQuestionFocus } from './focus-question'
import { answersAtOnce, answersOf, choose, type Picked, type Written } from './question-answers'

const NOTHING = new Map<string, never>()

/** Questions that wait for the user. Like a permission, they are settled only by what comes back. */
export function QuestionCard({ item }: { item: ChatItemOf<'question'> }) {
  const { onAnswerQuestions } = useContext(RowServices)
  const [picked, setPicked] = useRowState<Picked>(`${item.id}:picked`, NOTHING)
  const [written, setWritten] = useRowState<Written>(`${item.id}:other`, NOTHING)
  const { requestId, questions, resolution } = item
  const texts = t.chat.question
  const answers = answersOf(questions, picked, written)

  useQuestionFocus(resolution !== null)

  const answer = (given: QuestionAnswers) => {
    letGo()
    onAnswerQuestions(requestId, given)
  }
  const press = (question: Question, label: string) => {
    const next = choose(picked, question, label)
    setPicked(next)
    if (!answersAtOnce(questions)) return
    const given = answersOf(questions, next, NOTHING)
    if (given) answer(given)
  }
  const send = () => {
    if (answers) answer(answers)
  }
  const needsButton =
    !answersAtOnce(questions) || questions.some(({ question }) => written.get(question)?.trim())

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears the keys of the fields inside
    <section
      className={resolution ? 'ask-card settled' : 'ask-card'}
      data-chat="question"
      tabIndex={-1}
      onKeyDown={event => {
        if (resolution || !isSubmit(event.nativeEvent)) return
        // On a button it would press that too.
        event.preventDefault()
        send()
      }}
    >
      <header className="ask-head">
        <i className="dot" />
        {resolution ? texts.answered : texts.waiting}
        {!resolution && <BriefButton requestId={requestId} />}
      </header>
      {questions.map((question, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change, and two may read the same
        <div key={at} className="ask-question">
          {question.header !== '' && <span className="badge">{question.header}</span>}
          <div className="ask-text">
            <MarkdownBlocks blocks={toBlocks(question.question)} />
          </div>
          {resolution ? (
            <>
              <b className="ask-answer">{answerTo(item.answers, question.question)}</b>
              {/* Its process ended first: this reached nobody, and stands nowhere else. */}
              {!item.answers && written.get(question.question)?.trim() && (
                <span className="ask-answer muted">{written.get(question.question)}</span>
              )}
            </>
          ) : (
            <>
              <Options
                question={question}
                chosen={picked.get(question.question) ?? []}
                onPress={label => press(question, label)}
              />
              <textarea
                className="field"
                rows={3}
                aria-label={texts.free}
                placeholder={texts.free}
                value={written.get(question.question) ?? ''}
                onChange={event =>
                  setWritten(new Map(written).set(question.question, event.target.value))
                }
              />
            </>
          )}
        </div>
      ))}
      {resolution ? (
        <p className="muted">{texts.resolved[resolution]}</p>
      ) : (
        needsButton && (
          <div className="ask-buttons">
            <button
              type="button"
              className={answers ? 'btn primary' : 'btn'}
              disabled={!answers}
              onClick={send}
            >
              {texts.submit}
            </button>
          </div>
        )
      )}
    </section>
  )
}

interface OptionsProps {
  question: Question
  chosen: readonly string[]
  onPress(label: string): void
}

function Options({ question, chosen, onPress }: OptionsProps) {
  return question.options.map(({ label, description }, at) => (
    <button
      // biome-ignore lint/suspicious/noArrayIndexKey: they never change, and two may read the same
      key={at}
      type="button"
      className="choice"
      data-question-option={label}
      aria-pressed={chosen.includes(label)}
      onClick={() => onPress(label)}
    >
      <b>{label}</b>
      {description !== '' && (
        <span className="muted">
          <Inlines inlines={toInlines(description)} />
        </span>
      )}
    </button>
  ))
}

function BriefButton({ requestId }: { requestId: string }) {
  const { onOpenBrief } = useContext(RowServices)
  const brief = useContext(QuestionBrief)
  if (!onOpenBrief) return null
  const state = brief?.requestId === requestId ? brief.state : 'none'
  return (
    <button
      type="button"
      className="btn quiet small"
      data-question="brief"
      onClick={() => onOpenBrief(requestId)}
    >
      {t.chat.question.brief[state]}
    </button>
  )
}

function answerTo(answers: Record<string, string> | null, question: string): string {
  // The text comes from a model, and might be the name of something that every object has.
  return answers && Object.hasOwn(answers, question) ? answers[question] || '—' : '—'
}
