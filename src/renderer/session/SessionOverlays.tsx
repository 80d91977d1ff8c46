import type { CardData } from '../../shared/session/card'
import { pendingRunBlock } from '../../shared/session/pending-notes'
import { RunPendingModal } from '../pending/RunPendingModal'
import { useDispatch } from '../store/use-store'
import type { SessionControls } from './use-session-controls'

/** What lies over the screen of a session. Each belongs to that session and goes with it. */
export function SessionOverlays(props: { card: CardData; controls: SessionControls }) {
  const { card, controls } = props
  const { askRun, notes, isPending, actions } = controls
  const dispatch = useDispatch()
  const id = card.sessionId
  return (
    askRun && (
      <RunPendingModal
        key={id}
        notes={notes}
        firstRun={isPending}
        blocked={pendingRunBlock(card)}
        onRun={async () => {
          const result = await actions.runPending()
          if (result.ok) dispatch({ type: 'holding', id, on: false })
          return result
        }}
        onClose={() => dispatch({ type: 'askRun', open: false })}
      />
    )
  )
}
