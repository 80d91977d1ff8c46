import './turn-card.css'
import { t } from '../../../shared/i18n'
import type { ChatItemOf } from '../../../shared/session/chat-item'
import type { Question } from '../../../shared/session/questions'
import { Mark } from '../../icons/Mark'
import { Inlines, MarkdownBlocks } from '../../markdown/Markdown'
import { markdownText } from '../../markdown/markdown-text'
import { toBlocks } from '../../markdown/to-blocks'
import { toInlines } from '../../markdown/to-inlines'
import { TextArea } from '../../text-area/TextArea'
import { BriefButton } from './BriefButton'
import { OptionKey } from './OptionKey'
import { QuestionAnswer } from './QuestionAnswer'
import { countsWritten, settledHead } from './question-answers'
import { useOptionKeys } from './use-option-keys'
import { useQuestion } from './use-question'

/** Questions in the new layout: the digits choose, and only the button sends. */
export function NextQuestion({ item }: { item: ChatItemOf<'question'> }) {
  const answering = useQuestion(item)
  const { picked, written, answers, press, write, send } = answering
  const { requestId, questions, resolution } = item
  const texts = t.chat.question
  const { next, onKey } = useOptionKeys(questions, answering)

  return (
    <section
      className={resolution ? 'turn-card settled' : 'turn-card'}
      data-chat="question"
      aria-label={resolution ? settledHead(resolution) : t.nextChat.question.yours}
      tabIndex={resolution ? -1 : 0}
      onKeyDown={resolution ? undefined : onKey}
    >
      <header className="turn-head">
        {resolution ? (
          settledHead(resolution)
        ) : (
          <>
            <Mark kind="you" />
            {t.nextChat.question.yours}
            <BriefButton requestId={requestId} />
          </>
        )}
      </header>
      {questions.map((question, at) => (
        <div
          // biome-ignore lint/suspicious/noArrayIndexKey: they never change, and two may read the same
          key={at}
          className="turn-part"
          data-question-index={at}
          data-next={at === next ? '' : undefined}
        >
          {question.header !== '' && <p className="caption muted">{question.header}</p>}
          <div className="turn-text">
            <MarkdownBlocks blocks={toBlocks(question.question)} />
          </div>
          {resolution ? (
            <QuestionAnswer item={item} question={question} written={written} />
          ) : (
            <Options
              question={question}
              chosen={picked.get(question.question) ?? []}
              text={written.get(question.question) ?? ''}
              isWritten={countsWritten(question, picked, written)}
              onPress={label => press(question, label)}
              onWrite={text => write(question, text)}
            />
          )}
        </div>
      ))}
      {resolution === 'allow' && <p className="muted">{texts.resolved.allow}</p>}
      {!resolution && (
        <footer className="turn-foot">
          <button type="button" className="btn primary" disabled={!answers} onClick={send}>
            {texts.submit}
          </button>
        </footer>
      )}
    </section>
  )
}

interface OptionsProps {
  question: Question
  chosen: readonly string[]
  text: string
  /** The text is the answer, or part of it. */
  isWritten: boolean
  onPress(label: string): void
  onWrite(text: string): void
}

function Options({ question, chosen, text, isWritten, onPress, onWrite }: OptionsProps) {
  const { options, multiSelect } = question
  const sign = <i className={multiSelect ? 'option-sign many' : 'option-sign'} />
  return (
    <div className="options">
      {options.map(({ label, description }, at) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: they never change, and two may read the same
          key={at}
          type="button"
          className="option"
          data-question-option={label}
          aria-pressed={chosen.includes(label)}
          title={description === '' ? undefined : markdownText(description)}
          onClick={() => onPress(label)}
        >
          {sign}
          <b>{label}</b>
          <OptionKey at={at} />
          {description !== '' && (
            <span className="option-more">
              <Inlines inlines={toInlines(description)} />
            </span>
          )}
        </button>
      ))}
      <label className={isWritten ? 'option written' : 'option'}>
        {sign}
        <TextArea
          rows={1}
          aria-label={t.nextChat.question.free}
          placeholder={t.nextChat.question.free}
          value={text}
          onChange={event => onWrite(event.target.value)}
        />
      </label>
    </div>
  )
}
