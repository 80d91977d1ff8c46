import { useState } from 'react'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import type { DisposeResult } from '../../shared/session/launch'
import { useToast } from '../toast/Toasts'

export type SessionRemove = ReturnType<typeof useSessionRemove>

/**
 * The question before every removal. It closes with the answer: the removal may take minutes, and
 * its card tells how it goes.
 */
export function useSessionRemove(onRemove: () => Promise<DisposeResult>) {
  const notify = useToast()
  const [asking, setAsking] = useState(false)

  return {
    asking,
    ask: () => setAsking(true),
    cancel: () => setAsking(false),
    run() {
      setAsking(false)
      onRemove().then(
        result => {
          if (!result.removed && result.reason) notify('error', result.reason)
        },
        (error: unknown) => notify('error', t.pending.remove.requestFailed(messageOf(error))),
      )
    },
  }
}
