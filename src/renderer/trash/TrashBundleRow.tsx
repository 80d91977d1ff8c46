import { t } from '../../shared/i18n'
import type { TrashBundle, TrashRetention } from '../../shared/trash'
import { RowActions, type RowWork } from './RowActions'
import { Facts, RowBody, RowStatus, sessionFacts, timeFacts } from './row-parts'

/** So many members are shown at first. */
const BUNDLE_SHOWN = 10

interface TrashBundleRowProps {
  bundle: TrashBundle
  retention: TrashRetention
  /** All members are shown. */
  whole: boolean
  work: RowWork
  onRead(id: string): void
  onExpand(bundleId: string): void
}

/** A group that was thrown away as one, and comes back or goes as one. */
export function TrashBundleRow({ bundle, retention, whole, ...does }: TrashBundleRowProps) {
  const { bundleId, name, team, managerId, members, repo, busy } = bundle
  const { work, onRead, onExpand } = does
  const texts = t.trash.bundle
  const shown = whole ? members : members.slice(0, BUNDLE_SHOWN)
  const hidden = members.length - shown.length
  const kind = team ? texts.team : texts.group
  const roleOf = (id: string) => (id === managerId ? texts.manager : texts.member)
  return (
    <li className="trash-row" data-trash-row={bundleId} data-trash-bundle={bundleId}>
      <div className="trash-body">
        <b data-trash-heading="">{name}</b>
        <Facts facts={[kind, texts.count(members.length), repo, ...timeFacts(bundle, retention)]} />
      </div>
      <RowActions id={bundleId} busy={busy} work={work} />
      <RowStatus {...bundle} />
      <ul className={team ? 'trash-members team' : 'trash-members'} data-trash-members="">
        {shown.map(item => (
          <li key={item.sessionId} data-trash-row={item.sessionId}>
            <RowBody
              item={item}
              role={team ? roleOf(item.sessionId) : undefined}
              facts={sessionFacts(item)}
              onRead={onRead}
            />
            <RowStatus {...item} />
          </li>
        ))}
        {hidden > 0 && (
          <li>
            <button
              type="button"
              className="link"
              data-trash-more=""
              onClick={() => onExpand(bundleId)}
            >
              {texts.more(hidden)}
            </button>
          </li>
        )}
      </ul>
    </li>
  )
}
