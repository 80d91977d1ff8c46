import type { CardData } from '../../../shared/session/card'
import { isOffline } from '../../../shared/session/card-rules'
import type { PanelAnchor } from '../../store/session-screen'
import { useDispatch, useStore } from '../../store/use-store'
import { SessionPanel } from './SessionPanel'

interface PanelAtProps {
  anchor: PanelAnchor
  card: CardData
}

/** The panel for model and effort, when this is the place where it is open. */
export function PanelAt({ anchor, card }: PanelAtProps) {
  const open = useStore(state => state.screen.panel === anchor)
  const dispatch = useDispatch()
  return (
    open && (
      <SessionPanel
        key={card.sessionId}
        sessionId={card.sessionId}
        model={card.model}
        offline={isOffline(card)}
        anchor={anchor}
        onClose={() => dispatch({ type: 'panel', anchor: null })}
      />
    )
  )
}
