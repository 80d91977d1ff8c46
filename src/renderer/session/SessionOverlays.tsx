import type { ComponentType } from 'react'
import { reaccountBlock } from '../../shared/accounts/labels'
import type { CardData } from '../../shared/session/card'
import { hasLiveTurn } from '../../shared/session/card-rules'
import { pendingRunBlock } from '../../shared/session/pending-notes'
import { SessionBrief } from '../briefs/SessionBrief'
import { followEnd } from '../chat/reading-place'
import { RunPendingModal } from '../pending/RunPendingModal'
import type { SessionDialog } from '../store/session-screen'
import { useDispatch } from '../store/use-store'
import { HandoffModal } from './handoff/HandoffModal'
import { ReaccountModal } from './handoff/ReaccountModal'
import { SubSessionDrawer } from './sub/SubSessionDrawer'
import { useSessionView } from './use-focused'
import type { SessionControls } from './use-session-controls'

export interface OverlayProps {
  card: CardData
  controls: SessionControls
}

const DIALOGS: Record<SessionDialog, ComponentType<OverlayProps>> = {
  runPending: RunPending,
  reaccount: Reaccount,
  handoff: Handoff,
}

/** What lies over the screen of a session. Each belongs to that session and goes with it. */
export function SessionOverlays(props: OverlayProps) {
  const { card, controls } = props
  const subOpen = useSessionView(card.sessionId, view => view.subOpen)
  const briefOpen = useSessionView(card.sessionId, view => view.briefOpen !== null)
  const Dialog = controls.dialog && DIALOGS[controls.dialog]
  // There is room for one: opening either closes the other.
  const Drawer = subOpen ? SubSessionDrawer : briefOpen && SessionBrief
  return (
    <>
      {Dialog && <Dialog key={`${controls.dialog} ${card.sessionId}`} {...props} />}
      {Drawer && <Drawer key={card.sessionId} {...props} />}
    </>
  )
}

function RunPending({ card, controls }: OverlayProps) {
  const { notes, isPending, actions } = controls
  const dispatch = useDispatch()
  const id = card.sessionId
  const memory = useSessionView(id, view => view.rowMemory)
  return (
    <RunPendingModal
      notes={notes}
      firstRun={isPending}
      blocked={pendingRunBlock(card)}
      onRun={async () => {
        followEnd(memory)
        const result = await actions.runPending()
        if (result.ok) controls.setHolding(false)
        return result
      }}
      onClose={() => dispatch({ type: 'dialog', dialog: null })}
    />
  )
}

function Reaccount({ card, controls }: OverlayProps) {
  const dispatch = useDispatch()
  return (
    <ReaccountModal
      current={card.accountLabel}
      losesTurn={hasLiveTurn(card)}
      blocked={reaccountBlock(card)}
      onRestart={controls.actions.restartWithAccount}
      onClose={() => dispatch({ type: 'dialog', dialog: null })}
    />
  )
}

function Handoff({ controls: { handoff } }: OverlayProps) {
  return (
    <HandoffModal
      without={handoff.without}
      text={handoff.text}
      onWrite={handoff.write}
      onStart={handoff.start}
      onClose={handoff.close}
    />
  )
}
