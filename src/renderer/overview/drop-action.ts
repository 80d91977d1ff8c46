import type { CardData } from '../../shared/session/card'
import { dragKind } from '../dnd/drag-kind'

export const sessionDrag = dragKind('application/x-quorl-session')

type DraggedCard = Pick<CardData, 'sessionId' | 'repo' | 'groupId'>

export type DropTarget =
  | ({ kind: 'card' } & DraggedCard)
  | { kind: 'folder'; repo: string; groupId: string; team: boolean }

type DropAction =
  | { kind: 'none' }
  | { kind: 'join'; sessionId: string; groupId: string }
  | { kind: 'create'; sessionIds: [string, string] }

const NONE: DropAction = { kind: 'none' }

/**
 * What it means to drop a session there. Repositories are compared by their labels; the main process
 * compares their paths.
 */
export function dropAction(dragged: DraggedCard | null, target: DropTarget): DropAction {
  if (!dragged || dragged.groupId !== null || dragged.repo !== target.repo) return NONE
  const { sessionId } = dragged
  if (target.kind === 'folder') {
    // Its manager hands out the places in a team.
    return target.team ? NONE : { kind: 'join', sessionId, groupId: target.groupId }
  }
  if (target.sessionId === sessionId || target.groupId !== null) return NONE
  return { kind: 'create', sessionIds: [sessionId, target.sessionId] }
}
