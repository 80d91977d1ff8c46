import type { BriefView } from '../../shared/brief'
import { t } from '../../shared/i18n'
import type { AppState } from './app-state'
import { onlyDrawer } from './drawers'
import { cardOf } from './shown-card'
import { updateSession } from './update-session'

interface BriefsView {
  /** By the question's request id. */
  briefs: Readonly<Record<string, BriefView>>
  briefOpen: string | null
}

export const noBriefs: BriefsView = { briefs: {}, briefOpen: null }

/** The explainers of a session's questions, and their drawer. */
export const briefChanges = {
  brief(state: AppState, { id, view }: { id: string; view: BriefView }): AppState {
    const add = ({ briefs }: BriefsView) => ({ briefs: { ...briefs, [view.requestId]: view } })
    const memo = state.viewMemos[id]
    // Its drawer may be open again when the user comes back, and nobody would tell it the end.
    return memo
      ? { ...state, viewMemos: { ...state.viewMemos, [id]: { ...memo, ...add(memo) } } }
      : updateSession(state, id, add)
  },

  /** Nobody could be asked. Without a view the drawer would stay empty, and offer no way on. */
  briefFailed(state: AppState, { id, requestId }: { id: string; requestId: string }): AppState {
    return updateSession(state, id, ({ briefs }) =>
      briefs[requestId] ? {} : { briefs: { ...briefs, [requestId]: failedBrief(requestId) } },
    )
  },

  /** None could be begun, or the question was answered meanwhile and has nothing to explain. */
  briefAbsent(state: AppState, { id, requestId }: { id: string; requestId: string }): AppState {
    const waits = cardOf(state, id)?.state === 'waiting_permission'
    return waits ? briefChanges.briefFailed(state, { id, requestId }) : state
  },

  /** Null closes it. The drawer of the session's branch stands in the same place. */
  briefDrawer(
    state: AppState,
    { id, requestId }: { id: string; requestId: string | null },
  ): AppState {
    if (requestId === null) return updateSession(state, id, () => ({ briefOpen: null }))
    return updateSession(onlyDrawer(state, null), id, () => ({
      briefOpen: requestId,
      subOpen: false,
    }))
  },
}

function failedBrief(requestId: string): BriefView {
  return {
    requestId,
    title: '',
    tabs: [],
    state: 'failed',
    stage: 'starting',
    startedAt: 0,
    brief: {},
    threads: [],
    error: t.chat.brief.failed(''),
  }
}
