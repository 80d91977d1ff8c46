import { t } from '../../shared/i18n'
import type { SessionState } from '../../shared/session/state'

/** What is lost with a session depends on how far it ever got. */
export type RemoveKind = 'session' | 'pending' | 'starting'

export function removeKindOf(state: SessionState): RemoveKind {
  return state === 'pending' || state === 'starting' ? state : 'session'
}

export function removeWords(kind: RemoveKind): { title: string; message: string; run: string } {
  const texts = t.pending.remove
  switch (kind) {
    case 'pending':
      return { title: texts.title, message: texts.confirmPending, run: texts.run }
    case 'starting':
      return {
        title: texts.titleStarting,
        message: texts.confirmStarting,
        run: texts.runStarting,
      }
    case 'session':
      return { title: texts.title, message: texts.confirm, run: texts.run }
  }
}
