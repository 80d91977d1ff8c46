import './sub-session.css'
import { useEffect, useRef, useState } from 'react'
import { GrowingList } from '../../../shared/growing-list'
import { t } from '../../../shared/i18n'
import type { RecordedEvent } from '../../../shared/session/events'
import type { Activity } from '../../../shared/session/snapshot'
import { isStaleBranch, quoteForMain } from '../../../shared/session/sub-session'
import { ChatPane } from '../../chat/ChatPane'
import { Composer, type ComposerHandle } from '../../chat/composer/Composer'
import { Icon } from '../../icons/Icon'
import { letGo } from '../../keys/hands-free'
import { ActivityStrip } from '../../motion/ActivityStrip'
import { Spinner } from '../../motion/marks'
import { useStalled } from '../../motion/use-elapsed'
import { useDispatch } from '../../store/use-store'
import { ConversationReader } from '../conversation'
import { DrawerBoundary, SessionDrawer } from '../SessionDrawer'
import type { OverlayProps } from '../SessionOverlays'
import { useSessionView } from '../use-focused'
import { useBranchDraft } from './branch-draft'

const NO_EVENTS = GrowingList.of<RecordedEvent>()
const THINKING: Activity = { kind: 'thinking' }

/** The read-only branch of a session: the user asks in it while the session goes on beside it. */
export function SubSessionDrawer(props: OverlayProps) {
  const { sessionId } = props.card
  const events = useSessionView(sessionId, view => view.sub?.events)
  return (
    <DrawerBoundary
      of={events}
      name="sub"
      title={t.focus.sub.name}
      closeLabel={t.focus.sub.close}
      onClose={props.controls.actions.closeSubDrawer}
    >
      <Branch {...props} />
    </DrawerBoundary>
  )
}

function Branch({ card, controls }: OverlayProps) {
  const id = card.sessionId
  const { actions, draft, subExpanded } = controls
  const texts = t.focus.sub
  const dispatch = useDispatch()
  const branch = useSessionView(id, view => view.sub)
  const movedOn = useSessionView(id, view =>
    isStaleBranch(view.events, view.sub?.forkedAtTurn ?? -1),
  )
  const own = useBranchDraft(id)
  const composer = useRef<ComposerHandle>(null)
  const [forking, setForking] = useState(false)
  const events = branch?.events ?? NO_EVENTS
  const [reader] = useState(() => new ConversationReader())
  const { items, activity: told } = reader.read(events)

  const { state = 'idle', error = null } = branch ?? {}
  const running = state === 'running'
  // The rows of a branch that has ended still look as if it were thinking.
  const activity = running ? (told ?? THINKING) : null
  const stalled = useStalled(id, activity, events.length)
  const ended = state === 'exited' || (state === 'idle' && error !== null)

  useEffect(() => {
    // Whoever has just opened it has something to ask.
    if (!document.activeElement?.matches('[data-sub="open"]')) return
    letGo()
    composer.current?.invite()
  }, [])

  const expand = (on: boolean) => dispatch({ type: 'subExpanded', on })
  const fork = () => {
    setForking(true)
    actions.openSub(true).finally(() => setForking(false))
  }
  const forkButton = (
    <button
      type="button"
      className="btn small"
      data-sub="rebranch"
      disabled={forking}
      onClick={fork}
    >
      {texts.rebranch}
    </button>
  )
  return (
    <SessionDrawer
      name="sub"
      title={texts.name}
      closeLabel={texts.close}
      onClose={actions.closeSubDrawer}
      onEscape={() => (subExpanded ? expand(false) : actions.closeSubDrawer())}
      wide={subExpanded}
      head={
        <>
          <span className="note clip">{texts.note}</span>
          {forkButton}
          <button
            type="button"
            className="btn quiet icon"
            data-sub="expand"
            aria-label={subExpanded ? texts.shrink : texts.expand}
            aria-pressed={subExpanded}
            onClick={() => expand(!subExpanded)}
          >
            <Icon name={subExpanded ? 'narrow' : 'widen'} size={14} />
          </button>
        </>
      }
    >
      {movedOn && (running || state === 'waiting_input') && (
        <p className="sub-band" data-sub="stale">
          <span className="clip">{texts.stale}</span>
          {forkButton}
        </p>
      )}
      <div className="sub-body">
        {!branch || forking ? (
          <p className="empty">
            <Spinner />
          </p>
        ) : (
          <ChatPane
            key={branch.nth}
            items={items}
            memory={branch.rowMemory}
            working={running}
            // The main process answers by itself, before anyone could.
            onRespondPermission={() => {}}
            onAnswerQuestions={() => {}}
            onQuote={
              card.state === 'exited'
                ? undefined
                : text => {
                    draft.insert(quoteForMain(text))
                    actions.closeSubDrawer()
                  }
            }
          />
        )}
      </div>
      <footer className="sub-foot">
        <ActivityStrip
          sessionId={id}
          activity={activity}
          stalled={stalled}
          onCancel={running ? actions.interruptSub : undefined}
        />
        {(ended || error !== null) && (
          <p className="sub-band" role="status">
            <span>{error ?? texts.notRunning}</span>
            {forkButton}
          </p>
        )}
        {/* What is sent to a branch without a process is lost without a word. */}
        {!ended && (
          <Composer
            ref={composer}
            draft={own}
            onSend={actions.sendSub}
            busy={running || forking || state === 'idle'}
            commands={NO_COMMANDS}
            placeholder={texts.placeholder}
          />
        )}
      </footer>
    </SessionDrawer>
  )
}

const NO_COMMANDS: never[] = []
