import { useRef, useState } from 'react'
import { t } from '../../shared/i18n'
import { messageOf } from '../../shared/result'
import { useToast } from '../toast/Toasts'

export type SessionRemove = ReturnType<typeof useSessionRemove>

/**
 * The question before every removal. It closes with the answer: the removal may take minutes, and
 * its card tells how it goes.
 */
export function useSessionRemove(
  onRemove: () => Promise<unknown>,
  countUncommitted?: () => Promise<number | null>,
) {
  const notify = useToast()
  const [asking, setAsking] = useState(false)
  const [uncommitted, setUncommitted] = useState<number | null>(null)
  const openings = useRef(0)

  return {
    asking,
    /** Files that won't come back; null until they are counted. */
    uncommitted,
    ask() {
      const opening = ++openings.current
      setAsking(true)
      setUncommitted(null)
      countUncommitted?.().then(
        count => {
          if (opening === openings.current) setUncommitted(count)
        },
        () => {},
      )
    },
    cancel: () => setAsking(false),
    run() {
      setAsking(false)
      onRemove().catch((error: unknown) =>
        notify('error', t.pending.remove.requestFailed(messageOf(error))),
      )
    },
  }
}
