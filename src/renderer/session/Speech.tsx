import './speech.css'
import { type ReactNode, useState, useSyncExternalStore } from 'react'
import { drivingText } from '../../shared/concierge/run'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { isAutopilotDriven } from '../../shared/session/card-rules'
import type { ComposerCommand } from '../../shared/session/slash-commands'
import type { ChatLook } from '../chat/chat-pane-props'
import { Composer } from '../chat/composer/Composer'
import { answers, type Draft } from '../chat/composer/draft'
import { Spinner } from '../motion/marks'
import { PanelAt } from './model/PanelAt'
import type { SessionActions } from './session-actions'
import { useSessionView } from './use-focused'
import type { SessionPage } from './use-session-page'

interface SpeechProps {
  card: CardData
  page: SessionPage
  /** Of the composer. */
  look?: ChatLook
  /** Stands under the composer. */
  children?: ReactNode
}

/** Where the user speaks to the session: the composer, or what stands in its place. */
export function Speech({ card, page, look, children }: SpeechProps) {
  const { controls, composer } = page
  const { actions, pendingOn, isPending } = controls
  const commands = useSessionView(card.sessionId, view => view.commands)
  // They tell where the switch stands.
  const held = look ? t.nextSession : t.focus
  if (card.handingOff) return <HandoffWait name="handing-off" text={t.focus.handingOff} />
  if (card.preparing) return <HandoffWait name="preparing" text={t.focus.preparingHandoff} />
  if (card.state === 'exited') return <ResumeButton key={card.sessionId} actions={actions} />
  return (
    <>
      {card.autopilot && isAutopilotDriven(card) && (
        <p className="note" data-autopilot-driving="">
          {drivingText(card.autopilot)}
        </p>
      )}
      {pendingOn && (
        <p className="note">{isPending ? held.pendingRunHint : held.pendingHoldHint}</p>
      )}
      {controls.question !== null && (
        <WhereTo draft={controls.draft} question={controls.question} commands={commands} />
      )}
      <div className="session-speech">
        <PanelAt anchor="composer" card={card} />
        <Composer
          key={card.sessionId}
          ref={composer}
          draft={controls.draft}
          onSend={controls.handleSend}
          onShell={controls.runShell}
          shellWaits={card.placed ? null : t.chat.startWaits}
          question={controls.question}
          onAnswer={controls.answer}
          placeholder={controls.question === null ? undefined : t.chat.answerPlaceholder}
          commands={commands}
          attach={controls.attachApi}
          pending={pendingOn}
          loadApplied={actions.appliedSettings}
          look={look}
        />
      </div>
      {children}
    </>
  )
}

interface WhereToProps {
  draft: Draft
  question: string
  commands: ComposerCommand[]
}

/** Beside a question, the words of the box may be its answer or the next instruction. */
function WhereTo({ draft, question, commands }: WhereToProps) {
  const isAnswer = useSyncExternalStore(draft.subscribe, () =>
    answers(draft.get(), question, commands),
  )
  return (
    <p className="note" data-where-to={isAnswer ? 'question' : 'instruction'}>
      {isAnswer ? t.chat.answersQuestion : t.chat.besideQuestion}
    </p>
  )
}

/** Stands in place of the composer while a session is handed over. */
function HandoffWait({ name, text }: { name: string; text: string }) {
  return (
    <p className="handoff-wait muted" data-handoff={name}>
      <Spinner /> {text}
    </p>
  )
}

function ResumeButton({ actions }: { actions: SessionActions }) {
  const [resuming, setResuming] = useState(false)
  return (
    <button
      type="button"
      className="btn primary session-resume"
      disabled={resuming}
      onClick={() => {
        setResuming(true)
        // The main process says by itself why it didn't work.
        const end = () => setResuming(false)
        actions.resume().then(end, end)
      }}
    >
      {resuming ? (
        <>
          <Spinner /> {t.focus.resuming}
        </>
      ) : (
        t.focus.resume
      )}
    </button>
  )
}
