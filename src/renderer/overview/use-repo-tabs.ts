import { useMemo } from 'react'
import { useDispatch, useStore } from '../store/use-store'
import { moveRepoTab, type RepoTab, toRepoTabs } from './repo-tabs'

export interface RepoTabList {
  tabs: RepoTab[]
  /** Absent until the saved order is known: a move would write over it. */
  reorder?(dragged: string, target: string): void
}

export function useRepoTabs(): RepoTabList {
  const cards = useStore(state => state.cards)
  const order = useStore(state => state.repoTabOrder)
  const dispatch = useDispatch()
  return useMemo(() => {
    const tabs = toRepoTabs(cards ?? [], order ?? [])
    if (!order) return { tabs }
    return {
      tabs,
      reorder(dragged, target) {
        const next = moveRepoTab(order, tabs, dragged, target)
        dispatch({ type: 'repoTabOrder', order: next })
        // The main process says by itself when it can't be saved.
        window.quorl.setRepoTabOrder(next).catch(() => {})
      },
    }
  }, [cards, order, dispatch])
}
