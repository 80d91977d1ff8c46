import { useMemo, useState } from 'react'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { cardOf } from '../store/shown-card'
import { useGetState } from '../store/use-store'
import { type DropTarget, dropAction } from './drop-action'

/** Sessions put together by dragging. The same object as long as nothing else is dragged. */
export interface Grouping {
  draggingId: string | null
  onDragStateChange(id: string | null): void
  accepts(id: string, target: DropTarget): boolean
  drop(id: string, target: DropTarget): void
}

/** `onCreate`: two sessions were put together, and need a name. */
export function useGrouping(onCreate: (sessionIds: [string, string]) => void) {
  const getState = useGetState()
  const [draggingId, setDraggingId] = useState<string | null>(null)
  /** Why a session couldn't be put into a group. */
  const [error, setError] = useState<string | null>(null)

  const grouping = useMemo<Grouping>(() => {
    const actionOf = (id: string, target: DropTarget) => dropAction(cardOf(getState(), id), target)
    return {
      draggingId,
      onDragStateChange(id) {
        setDraggingId(id)
        if (id !== null) setError(null)
      },
      accepts: (id, target) => actionOf(id, target).kind !== 'none',
      drop(id, target) {
        // The dragged card may vanish into a folder, and then never tells that its drag has ended.
        setDraggingId(null)
        setError(null)
        const action = actionOf(id, target)
        if (action.kind === 'create') onCreate(action.sessionIds)
        if (action.kind !== 'join') return
        window.quorl.joinGroup(action.sessionId, action.groupId).then(
          result => {
            if (!result.ok) setError(result.reason || t.overview.groupJoinFailed)
          },
          (failure: unknown) => setError(messageOf(failure)),
        )
      },
    }
  }, [draggingId, getState, onCreate])

  return { grouping, error }
}
