import { t } from '../../shared/i18n'
import { DrawerBoundary } from '../session/SessionDrawer'
import type { OverlayProps } from '../session/SessionOverlays'
import { useSessionView } from '../session/use-focused'
import { BriefDrawer } from './BriefDrawer'

/** The explainer that is open beside a session. */
export function SessionBrief({ card, controls }: OverlayProps) {
  const { sessionId } = card
  const { actions } = controls
  const requestId = useSessionView(sessionId, view => view.briefOpen)
  const briefs = useSessionView(sessionId, view => view.briefs)
  const memory = useSessionView(sessionId, view => view.rowMemory)
  if (requestId === null) return null
  const view = briefs[requestId] ?? null
  const { title, close } = t.chat.brief
  return (
    <DrawerBoundary
      of={view}
      name="brief"
      title={title}
      closeLabel={close}
      onClose={actions.closeBrief}
    >
      <BriefDrawer
        key={requestId}
        requestId={requestId}
        view={view}
        memory={memory}
        onAsk={(question, text) => actions.askBrief(requestId, question, text)}
        onRetry={() => actions.openBrief(requestId)}
        onClose={actions.closeBrief}
      />
    </DrawerBoundary>
  )
}
