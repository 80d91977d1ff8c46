import type { Overlap } from '../../../shared/concierge/overlap'
import { t } from '../../../shared/i18n'

/** Files that others change too: other sessions, and the base branch since this one began. */
export function OverlapLines({ overlap: { peers, base } }: { overlap: Overlap }) {
  return (
    <div className="changes-overlap note" data-diff="overlap">
      {peers.map(({ sessionId, heading, files, conflict }) => (
        <p key={sessionId} data-overlap-peer={sessionId}>
          {t.changes.overlapWith(heading)}
          <code>{files.join(', ')}</code>
          {conflict && t.changes.overlapConflict}
          {conflict === null && t.changes.overlapUnknown}
        </p>
      ))}
      {base.length > 0 && (
        <p data-overlap-base="">
          {t.changes.overlapBase}
          <code>{base.join(', ')}</code>
        </p>
      )}
    </div>
  )
}
