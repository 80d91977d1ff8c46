import { useContext } from 'react'
import { t } from '../../../shared/i18n'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import type { Question } from '../../../shared/session/questions'
import { Inlines, MarkdownBlocks } from '../../markdown/Markdown'
import { toBlocks } from '../../markdown/to-blocks'
import { toInlines } from '../../markdown/to-inlines'
import { TextArea } from '../../text-area/TextArea'
import { RowServices } from '../row-services'
import { BriefButton } from './BriefButton'
import { NextQuestion } from './NextQuestion'
import { OptionKey } from './OptionKey'
import { QuestionAnswer } from './QuestionAnswer'
import { answersAtOnce, settledHead } from './question-answers'
import { useOptionKeys } from './use-option-keys'
import { useQuestion } from './use-question'

type QuestionItem = ChatItemOf<'question'>

/** Questions that wait for the user. Like a permission, they are settled only by what comes back. */
export function QuestionCard({ item }: { item: QuestionItem }) {
  const { look } = useContext(RowServices)
  return look === 'next' ? <NextQuestion item={item} /> : <PlainQuestion item={item} />
}

function PlainQuestion({ item }: { item: QuestionItem }) {
  const answering = useQuestion(item)
  const { picked, written, answers, press, write, send } = answering
  const { requestId, questions, resolution } = item
  const { next, onKey } = useOptionKeys(questions, answering)
  const texts = t.chat.question
  const needsButton =
    !answersAtOnce(questions) || questions.some(({ question }) => written.get(question)?.trim())

  return (
    <section
      className={resolution ? 'ask-card settled' : 'ask-card'}
      data-chat="question"
      aria-label={resolution ? settledHead(resolution) : texts.waiting}
      tabIndex={resolution ? -1 : 0}
      onKeyDown={resolution ? undefined : onKey}
    >
      <header className="ask-head">
        <i className="dot" />
        {resolution ? settledHead(resolution) : texts.waiting}
        {!resolution && <BriefButton requestId={requestId} />}
      </header>
      {questions.map((question, at) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: they never change, and two may read the same
          key={at}
          className="ask-question"
          data-question-index={at}
          data-next={at === next ? '' : undefined}
        >
          {question.header !== '' && <span className="badge">{question.header}</span>}
          <div className="ask-text">
            <MarkdownBlocks blocks={toBlocks(question.question)} />
          </div>
          {resolution ? (
            <QuestionAnswer item={item} question={question} written={written} />
          ) : (
            <>
              <Options
                question={question}
                chosen={picked.get(question.question) ?? []}
                onPress={label => press(question, label)}
              />
              <TextArea
                className="field"
                rows={3}
                aria-label={texts.free}
                placeholder={texts.free}
                value={written.get(question.question) ?? ''}
                onChange={event => write(question, event.target.value)}
              />
            </>
          )}
        </div>
      ))}
      {resolution === 'allow' && <p className="muted">{texts.resolved.allow}</p>}
      {!resolution && needsButton && (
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
      <OptionKey at={at} />
      {description !== '' && (
        <span className="muted">
          <Inlines inlines={toInlines(description)} />
        </span>
      )}
    </button>
  ))
}
