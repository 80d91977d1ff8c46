import { useMemo } from 'react'
import { useStore } from '../store/use-store'
import { type VisibleList, visibleList } from '../store/visible-list'

export function useVisibleList(): VisibleList {
  const cards = useStore(state => state.cards)
  const repo = useStore(state => state.repo)
  const openFolder = useStore(state => state.openFolder)
  const heldOrder = useStore(state => state.heldOrder)
  return useMemo(
    () => visibleList({ cards, repo, openFolder, heldOrder }),
    [cards, repo, openFolder, heldOrder],
  )
}
