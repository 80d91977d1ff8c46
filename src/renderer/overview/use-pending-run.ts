import { useCallback, useState } from 'react'
import type { CardData, PendingNote } from '../../shared/session/card'
import { messageOf } from '../bridge/in-order'
import { cardOf } from '../store/shown-card'
import { useGetState } from '../store/use-store'

export interface PendingRun {
  card: CardData
  notes: PendingNote[]
}

/** From a card to the question whether to run what is held for its session. */
export function usePendingRun() {
  const getState = useGetState()
  const [run, setRun] = useState<PendingRun | null>(null)
  /** Why the instructions couldn't be read. */
  const [error, setError] = useState<string | null>(null)

  // The card has their beginning only, and nobody should run what they haven't read.
  const ask = useCallback(
    (id: string) => {
      const card = cardOf(getState(), id)
      if (!card) return
      setError(null)
      window.quorl.getPending(id).then(
        notes => setRun({ card, notes }),
        (failure: unknown) => setError(messageOf(failure)),
      )
    },
    [getState],
  )
  const close = useCallback(() => setRun(null), [])

  return { run, error, ask, close }
}
