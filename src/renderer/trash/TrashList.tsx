import { type RefObject, useLayoutEffect, useRef } from 'react'
import { t } from '../../shared/i18n'
import { isTrashBundle, type TrashSnapshot, trashRowId } from '../../shared/trash'
import { handsFree } from '../keys/hands-free'
import { useDispatch } from '../store/use-store'
import type { RowWork } from './RowActions'
import { TrashBundleRow } from './TrashBundleRow'
import { TrashRow } from './TrashRow'

/** Where the user was in the list when a conversation took its place. */
export const NO_PLACE = { top: 0, id: '' }

interface TrashListProps extends TrashSnapshot {
  expanded: ReadonlySet<string>
  place: RefObject<typeof NO_PLACE>
  work: RowWork
  onRead(id: string): void
  onExpand(bundleId: string): void
  onEmpty(): void
}

export function TrashList({ items, place, expanded, work, ...props }: TrashListProps) {
  const { retention, onExpand, onEmpty } = props
  const body = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const { top, id } = place.current
    if (!body.current || id === '') return
    body.current.scrollTop = top
    const row = body.current.querySelector<HTMLElement>(`[data-trash-row="${CSS.escape(id)}"]`)
    const pressed = row?.querySelector<HTMLElement>('[data-trash-open]')
    if (handsFree()) pressed?.focus({ preventScroll: true })
  }, [place])

  const onRead = (id: string) => {
    place.current = { top: body.current?.scrollTop ?? 0, id }
    props.onRead(id)
  }
  const shared = { retention, work, onRead }
  return (
    <div className="drawer-body trash" ref={body}>
      <div className="trash-head">
        <RetentionLine retention={retention} />
        <button
          type="button"
          className="btn small"
          data-trash="empty"
          disabled={items.length === 0}
          onClick={onEmpty}
        >
          {t.trash.emptyAll}
        </button>
      </div>
      {items.length === 0 && <p className="empty">{t.trash.empty}</p>}
      <ul className="trash-rows">
        {items.map(row =>
          isTrashBundle(row) ? (
            <TrashBundleRow
              key={row.bundleId}
              bundle={row}
              whole={expanded.has(row.bundleId)}
              onExpand={onExpand}
              {...shared}
            />
          ) : (
            <TrashRow key={trashRowId(row)} item={row} {...shared} />
          ),
        )}
      </ul>
    </div>
  )
}

function RetentionLine({ retention }: Pick<TrashSnapshot, 'retention'>) {
  const dispatch = useDispatch()
  const texts = t.trash
  return (
    <p className="note" data-trash="retention">
      {retention === null ? texts.retentionOff : texts.retentionOn(texts.span(retention))}{' '}
      <button
        type="button"
        className="link"
        onClick={() => dispatch({ type: 'appSettings', page: 'general' })}
      >
        {texts.changeSetting}
      </button>
    </p>
  )
}
