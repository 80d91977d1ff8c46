import './focus.css'
import { type RefObject, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { t } from '../../shared/i18n'
import type { CardData } from '../../shared/session/card'
import { isAsked, topLine } from '../../shared/session/card-rules'
import { TABS } from '../../shared/session/tabs'
import type { ComposerHandle } from '../chat/composer/Composer'
import { focusQuestion } from '../chat/rows/focus-question'
import { ConciergeSwitch } from '../concierge/ConciergeSwitch'
import { Icon } from '../icons/Icon'
import { handsFree } from '../keys/hands-free'
import { useLinkOpening } from '../links/Links'
import { Spinner, TopLineOf } from '../motion/marks'
import { useStalled } from '../motion/use-elapsed'
import { useNavigation } from '../navigation/use-navigation'
import { PendingSwitch } from '../pending/PendingSwitch'
import { useConversation } from '../session/conversation'
import { PanelAt } from '../session/model/PanelAt'
import { SessionOverlays } from '../session/SessionOverlays'
import { SessionTabBody } from '../session/SessionTabBody'
import { hasComposer, shownActivity } from '../session/screen-rules'
import { useSessionView, useShownCard } from '../session/use-focused'
import { usePageDrop } from '../session/use-page-drop'
import { type SessionControls, useSessionControls } from '../session/use-session-controls'
import { useSessionKeys } from '../session/use-session-keys'
import { useDispatch } from '../store/use-store'
import { SessionFoot } from './SessionFoot'
import { TabRail } from './TabRail'
import { TitleField } from './TitleField'

/** The screen of one session. It stays the same for the next one; its store knows what changes. */
export function FocusPage() {
  const card = useShownCard()
  return card && <Page card={card} />
}

function Page({ card }: { card: CardData }) {
  const id = card.sessionId
  const controls = useSessionControls(card)
  const { actions, isPending, selectTab } = controls
  const { items, activity: told } = useConversation(id)
  const eventCount = useSessionView(id, view => view.events.length)
  const changeCount = useSessionView(id, view => view.diff?.length ?? 0)
  const activity = shownActivity(card, told)
  const stalled = useStalled(id, activity, eventCount)
  const linkOpening = useLinkOpening()
  const dispatch = useDispatch()

  const composer = useRef<ComposerHandle>(null)
  const remove = useRef<{ ask(): void }>(null)
  const speaks = hasComposer(card)
  // biome-ignore lint/correctness/useExhaustiveDependencies: again for each session
  useEffect(() => {
    if (speaks) composer.current?.invite()
  }, [id, speaks])
  const beside = useSessionView(id, view => view.subOpen || view.briefOpen !== null)
  useEffect(() => {
    // What was written beside the conversation goes on in it.
    if (!beside) composer.current?.invite()
  }, [beside])
  const asked = isAsked(card)
  useEffect(() => {
    // Its card may have been drawn while the hands were still in the composer.
    if (asked && handsFree()) focusQuestion()
  }, [asked])
  const open = speaks && !controls.composerBusy
  const { dropping, handlers } = usePageDrop(open, files => composer.current?.attachFiles(files))
  /** Whoever stops a turn has something to say. */
  const interrupt = () => {
    actions.interrupt()
    composer.current?.invite()
  }
  useSessionKeys({
    selectTab(place) {
      const tab = TABS[place]
      if (!isPending && tab) selectTab(tab)
    },
    interrupt() {
      if (card.state === 'running') interrupt()
    },
    focusComposer: () => composer.current?.focus(),
    remove: () => remove.current?.ask(),
  })

  return (
    <main className={stalled ? 'session-page stalled' : 'session-page'} {...handlers}>
      <SessionHead card={card} controls={controls} composer={composer} />
      <div className="session-line">
        <TopLineOf line={topLine(card)} />
      </div>
      <div className="session-middle">
        <TabRail
          card={card}
          tab={controls.tab}
          changeCount={changeCount}
          onSelect={selectTab}
          onHandoff={controls.handoff.open}
          onReaccount={() => dispatch({ type: 'dialog', dialog: 'reaccount' })}
          actions={actions}
          removeRef={remove}
        />
        <section className="session-body">
          <SessionTabBody card={card} controls={controls} items={items} />
          {linkOpening && (
            <p className="session-veil" role="status" data-link-opening="">
              <Spinner /> {t.focus.openingBrowser}
            </p>
          )}
        </section>
      </div>
      <SessionFoot
        card={card}
        controls={controls}
        activity={activity}
        stalled={stalled}
        onInterrupt={interrupt}
        composer={composer}
      />
      {dropping && (
        <div className="session-dropzone" data-attach="dropzone" aria-hidden="true">
          {t.focus.dropHere}
        </div>
      )}
      <SessionOverlays card={card} controls={controls} />
    </main>
  )
}

interface HeadProps {
  card: CardData
  controls: SessionControls
  composer: RefObject<ComposerHandle | null>
}

function SessionHead({ card, controls, composer }: HeadProps) {
  const { back } = useNavigation()
  const { actions, pendingOn, togglePending, panel } = controls
  const dispatch = useDispatch()
  return (
    <header className="session-head">
      <button type="button" className="btn quiet small" onClick={back}>
        {t.focus.back}
      </button>
      <span className="clip small muted">{card.repo}</span>
      <h1>
        <TitleField
          key={card.sessionId}
          title={card.title}
          firstRequest={card.firstRequest}
          locked={!!card.teamRole}
          onChange={title => {
            actions.rename(title).catch(() => {})
          }}
        />
      </h1>
      {card.model && (
        <button
          type="button"
          className="badge session-model"
          aria-expanded={panel !== null}
          onClick={() => dispatch({ type: 'panel', anchor: panel === null ? 'pill' : null })}
        >
          {card.model}
          <Icon name="down" size={10} />
        </button>
      )}
      <PanelAt anchor="pill" card={card} onClosed={() => composer.current?.invite()} />
      <span className="session-switches">
        {!card.teamRole && (
          <ConciergeSwitch
            on={card.concierge}
            onChange={on => {
              actions.setConcierge(on).catch(() => {})
            }}
          />
        )}
        <PendingSwitch
          on={pendingOn}
          onChange={on => {
            // During a turn this opens the box, and whoever opens it has something to write.
            flushSync(() => togglePending(on))
            if (on) composer.current?.focus()
          }}
        />
      </span>
    </header>
  )
}
