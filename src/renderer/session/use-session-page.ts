import { type RefObject, useEffect, useRef } from 'react'
import { messageOf, refuse } from '../../shared/result'
import type { CardData, PendingNote } from '../../shared/session/card'
import { isAsked } from '../../shared/session/card-rules'
import { hasComposer, isInTurn, shownActivity } from '../../shared/session/screen-rules'
import { stepTab, TABS, type TabKey } from '../../shared/session/tabs'
import type { ComposerHandle } from '../chat/composer/Composer'
import { focusQuestion } from '../chat/rows/focus-question'
import { handsFree, letGo } from '../keys/hands-free'
import { useStalled } from '../motion/use-elapsed'
import { isPeeking } from '../store/shown-card'
import { useDispatch, useStore } from '../store/use-store'
import { useWorkBoard } from '../team/use-work-board'
import { useToast } from '../toast/Toasts'
import { useConversation } from './conversation'
import { useSessionView } from './use-focused'
import { usePageDrop } from './use-page-drop'
import { useSessionControls } from './use-session-controls'
import { useSessionKeys } from './use-session-keys'
import { useTypedAnywhere } from './use-typed-anywhere'

export type SessionPage = ReturnType<typeof useSessionPage>

/** What the page of a session does besides drawing. Both layouts call it once and draw the rest. */
export function useSessionPage(card: CardData) {
  const id = card.sessionId
  const controls = useSessionControls(card)
  const { actions, isPending, selectTab, tab } = controls
  const { items, activity: told } = useConversation(id)
  const eventCount = useSessionView(id, view => view.events.length)
  const activity = shownActivity(card, told)
  const stalled = useStalled(id, activity, eventCount)

  const notify = useToast()
  const composer = useRef<ComposerHandle>(null)
  /** Of what asks before the session is removed. */
  const remove = useRef<{ ask(): void }>(null)
  useHands(card, tab, composer)

  const { dropping, handlers } = usePageDrop(hasComposer(card), files =>
    composer.current?.attachFiles(files),
  )

  /** Whoever stops a turn has something to say. */
  const interrupt = () => {
    actions.interrupt()
    composer.current?.invite()
  }
  const cancel = () => {
    letGo()
    interrupt()
  }
  const restart = async () => {
    const result = await actions.restartWithAccount().catch(error => refuse(messageOf(error)))
    if (!result.ok) notify('error', result.reason)
    composer.current?.invite()
  }
  const withdraw = (note: PendingNote) => {
    // Its button goes with it, and most notes are taken back to be written anew.
    letGo()
    controls.withdraw(note)
    composer.current?.invite()
  }
  const hold = (on: boolean) => {
    controls.togglePending(on)
    if (on) composer.current?.focus()
    else composer.current?.invite()
  }
  const board = useWorkBoard(card)
  const dispatch = useDispatch()
  const write = () => {
    dispatch({ type: 'uncoverInput' })
    composer.current?.focus()
  }
  useTypedAnywhere(write)
  useSessionKeys({
    selectTab(place) {
      const chosen = TABS[place]
      if (!isPending && chosen) selectTab(chosen)
    },
    stepTab(place) {
      if (!isPending) selectTab(stepTab(tab, place === 0 ? -1 : 1))
    },
    interrupt() {
      if (isInTurn(card)) interrupt()
    },
    focusComposer: write,
    remove: () => remove.current?.ask(),
    workBoard: () => board?.toggle(),
  })

  return {
    controls,
    items,
    activity,
    stalled,
    composer,
    remove,
    /** What "Interrupt" does, while there is something that it can stop. */
    onCancel: isInTurn(card) || card.settingUp ? cancel : undefined,
    /** Ends a process that can't be interrupted, and goes on with a new one. */
    onRestart: card.deaf ? restart : undefined,
    /** Takes a held instruction back. */
    withdraw,
    /** Turns on or off that instructions are held. */
    hold,
    /** Files are held over the page. */
    dropping,
    /** For the outermost element of the page. */
    dropHandlers: handlers,
  }
}

/** In the left column of the new layout, of the session on the screen. */
const ROW = ':is([data-row="session"], [data-row="team"])[aria-current]'

/** Who gets the hands while the user has them nowhere else. */
function useHands(card: CardData, tab: TabKey, composer: RefObject<ComposerHandle | null>): void {
  const { sessionId: id } = card
  const nextUi = useStore(state => state.nextUi)
  // In the new layout the arrows walk to the next session. They don't out of a box that has the hands.
  const reads = nextUi && card.state !== 'pending' && card.firstRequest !== null
  const speaks = hasComposer(card)
  const peeking = useStore(isPeeking)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each session
  useEffect(() => {
    if (!speaks) return
    if (!reads) composer.current?.invite()
    // Elsewhere the other arrows have something to do.
    else if (!peeking && tab === 'chat' && (handsFree() || document.activeElement?.matches(ROW))) {
      composer.current?.lend()
    }
  }, [id, speaks, peeking])

  const beside = useSessionView(id, view => view.subOpen || view.briefOpen !== null)
  const before = useRef({ id, beside })
  useEffect(() => {
    const closed = before.current.id === id && before.current.beside && !beside
    before.current = { id, beside }
    // What was written beside the conversation goes on in it.
    if (closed) composer.current?.invite()
  }, [id, beside, composer])

  const asked = isAsked(card)
  useEffect(() => {
    // Its card may have been drawn while the hands were still in the composer.
    if (asked && handsFree()) focusQuestion()
  }, [asked])
}
