import { type RefObject, useState } from 'react'
import { DEFAULT_ACCOUNT_ID } from '../../shared/accounts/accounts'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import {
  isAsked,
  isAutopilotDriven,
  oldestBackgroundStartedAt,
} from '../../shared/session/card-rules'
import type { Activity } from '../../shared/session/snapshot'
import { Composer, type ComposerHandle } from '../chat/composer/Composer'
import { letGo } from '../keys/hands-free'
import { ActivityStrip } from '../motion/ActivityStrip'
import { Beat, Halo, Spinner } from '../motion/marks'
import { stateLabel } from '../overview/card-face'
import { PendingList } from '../pending/PendingList'
import { PanelAt } from '../session/model/PanelAt'
import type { SessionActions } from '../session/session-actions'
import { useSessionView } from '../session/use-focused'
import type { SessionControls } from '../session/use-session-controls'
import { useStore } from '../store/use-store'
import { ContextMeter, LimitMeter } from '../usage/UsageMeter'
import { HandoffWait } from './HandoffWait'

interface FootProps {
  card: CardData
  controls: SessionControls
  activity: Activity | null
  stalled: boolean
  onInterrupt(): void
  composer: RefObject<ComposerHandle | null>
}

/** What stays in sight under every tab: what the session does, and where the user speaks to it. */
export function SessionFoot(props: FootProps) {
  const { card, controls, composer } = props
  const { tab, notes, selectTab } = controls
  const withdraw = (noteId: string) => {
    // Its button goes with it, and most notes are taken back to be written anew.
    letGo()
    controls.withdraw(noteId)
    composer.current?.invite()
  }
  return (
    <footer className="session-foot">
      {isAsked(card) && tab !== 'chat' && (
        <button type="button" className="your-turn" onClick={() => selectTab('chat')}>
          <Halo />
          <b className="clip">
            {t.focus.waitingYou}
            {card.question && `: ${card.question}`}
          </b>
          <u>{t.focus.answerInChat}</u>
        </button>
      )}
      <ActivityRow {...props} />
      <PendingList notes={notes} onRemove={withdraw} />
      <Speech {...props} />
      {card.formatting && (
        <p className="making-catchup tone-aside small">
          <Beat small /> {t.focus.makingCatchup}
        </p>
      )}
    </footer>
  )
}

function ActivityRow({ card, controls, activity, stalled, onInterrupt }: FootProps) {
  const limits = useStore(state => state.accounts).find(
    account => account.id === (card.accountId ?? DEFAULT_ACCOUNT_ID),
  )?.limits
  const stoppable = card.state === 'running' || card.settingUp
  return (
    <div className="activity-row" data-activity-row="">
      <ActivityStrip
        sessionId={card.sessionId}
        activity={activity}
        stalled={stalled}
        since={oldestBackgroundStartedAt(card)}
        onCancel={stoppable ? onInterrupt : undefined}
        rest={stateLabel(card)}
      />
      {!controls.isPending && (
        <span className="activity-facts">
          {card.accountLabel && (
            <span
              className="badge"
              data-account-chip="session"
              title={t.focus.runningOn(card.accountLabel)}
            >
              {card.accountLabel}
            </span>
          )}
          <ContextMeter context={card.context} />
          <LimitMeter limits={limits ?? null} />
        </span>
      )}
    </div>
  )
}

/** The composer, or what stands in its place. */
function Speech({ card, controls, composer }: FootProps) {
  const { actions, pendingOn, isPending } = controls
  const commands = useSessionView(card.sessionId, view => view.commands)
  if (card.handingOff) return <HandoffWait name="handing-off" text={t.focus.handingOff} />
  if (card.preparing) return <HandoffWait name="preparing" text={t.focus.preparingHandoff} />
  if (card.state === 'exited') return <ResumeButton key={card.sessionId} actions={actions} />
  return (
    <>
      {card.autopilot && isAutopilotDriven(card) && (
        <p className="note" data-autopilot-driving="">
          {t.autopilot.driving(card.autopilot.issue)}
        </p>
      )}
      {pendingOn && (
        <p className="note">{isPending ? t.focus.pendingRunHint : t.focus.pendingHoldHint}</p>
      )}
      <div className="session-speech">
        <PanelAt anchor="composer" card={card} onClosed={() => composer.current?.invite()} />
        <Composer
          ref={composer}
          draft={controls.draft}
          onSend={controls.handleSend}
          onShell={controls.runShell}
          busy={controls.composerBusy}
          asked={isAsked(card)}
          commands={commands}
          attach={controls.attachApi}
          pending={pendingOn}
          loadApplied={actions.appliedSettings}
        />
      </div>
    </>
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
