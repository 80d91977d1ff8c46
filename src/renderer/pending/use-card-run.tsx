import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { messageOf } from '../../shared/result'
import type { PendingNote } from '../../shared/session/card'
import { pendingRunBlock } from '../../shared/session/pending-notes'
import { isModalOpen } from '../modal/open-dialogs'
import { cardOf } from '../store/shown-card'
import { useDispatch, useStore } from '../store/use-store'
import { RunPendingModal } from './RunPendingModal'
import { runPendingFor } from './run-pending'

interface Target {
  id: string
  notes: PendingNote[]
}

/**
 * Running held instructions from the list, whose cards know only how they begin: the whole text is
 * read first. `ask` stays the same function.
 */
export function useCardRun(): {
  ask(id: string): void
  error: string | null
  dialog: ReactNode
} {
  const [target, setTarget] = useState<Target | null>(null)
  const [error, setError] = useState<string | null>(null)
  const latest = useRef('')

  const ask = useCallback((id: string) => {
    latest.current = id
    setError(null)
    window.quorl.getPending(id).then(
      notes => {
        // The user has gone on to something else.
        if (latest.current === id && !isModalOpen()) setTarget({ id, notes })
      },
      (failure: unknown) => {
        if (latest.current === id) setError(messageOf(failure))
      },
    )
  }, [])

  return {
    ask,
    error,
    dialog: target && <CardRun {...target} onClose={() => setTarget(null)} />,
  }
}

function CardRun({ id, notes, onClose }: Target & { onClose(): void }) {
  const card = useStore(state => cardOf(state, id))
  const dispatch = useDispatch()
  const gone = card === null

  // Else it would open by itself once the session comes back from the trash.
  useEffect(() => {
    if (gone) onClose()
  }, [gone, onClose])

  return (
    card && (
      <RunPendingModal
        notes={notes}
        firstRun={card.state === 'pending'}
        blocked={pendingRunBlock(card)}
        onRun={() => runPendingFor(id, dispatch)}
        onClose={onClose}
      />
    )
  )
}
