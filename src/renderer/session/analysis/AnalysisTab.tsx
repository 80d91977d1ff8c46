import { t } from '../../../shared/i18n'
import type { CardData } from '../../../shared/session/card'
import { useReading } from '../event-reader'
import { useSessionView } from '../use-focused'
import { AnalysisPane } from './AnalysisPane'
import { beginAnalysis } from './read-analysis'

export function AnalysisTab({ card }: { card: CardData }) {
  const id = card.sessionId
  const analysis = useReading(id, beginAnalysis)
  const whole = useSessionView(id, view => view.whole)
  const unreadable = useSessionView(id, view => view.unreadable)
  return (
    <div className="session-pane" data-pane="analysis">
      {unreadable !== null ? (
        <p className="empty">{t.session.logUnreadable(unreadable)}</p>
      ) : (
        // Before that it would tell of a session without instructions.
        whole && <AnalysisPane {...analysis} context={card.context} />
      )}
    </div>
  )
}
