import { type SubMark, toSubMark } from '../../../shared/session/sub-session'
import type { SessionActions } from '../session-actions'
import { useSessionView } from '../use-focused'

/** What the button of the branch's drawer shows and does. The drawer leaves it in sight. */
export function useBranchButton(
  sessionId: string,
  actions: SessionActions,
): { open: boolean; mark: SubMark | null; toggle(): void } {
  const open = useSessionView(sessionId, view => view.subOpen)
  const sub = useSessionView(sessionId, view => view.sub)
  return {
    open,
    mark: sub && toSubMark({ ...sub, visible: open }),
    toggle: open ? actions.closeSubDrawer : actions.openSubDrawer,
  }
}
