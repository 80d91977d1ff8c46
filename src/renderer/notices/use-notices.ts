import { useMemo } from 'react'
import { useStore } from '../store/use-store'
import { type Notices, toNotices } from './to-notices'

export function useNotices(): Notices {
  const cards = useStore(state => state.cards)
  const update = useStore(state => state.updateStatus)
  const clamshell = useStore(state => state.clamshell ?? null)
  return useMemo(() => toNotices(cards ?? [], update, clamshell), [cards, update, clamshell])
}
