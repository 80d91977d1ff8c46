import type { CardData } from '../../shared/session/card'
import type { AppState } from './app-state'
import { keepEqual } from './keep-equal'
import { visibleList } from './visible-list'

interface CardsState {
  /** The most recently active first, as the main process sends them. Null until the first list. */
  cards: CardData[] | null
  /** The group whose folder is open in the list. */
  openFolder: string | null
  /** The keys of the rows while they keep their places under the pointer. */
  heldOrder: string[] | null
  /** The new-session dialog is open. */
  picking: boolean
}

export const noCards: CardsState = {
  cards: null,
  openFolder: null,
  heldOrder: null,
  picking: false,
}

/** The list of sessions: its cards, and which of them the user looks at. */
export const cardChanges = {
  cards(state: AppState, { cards: pushed }: { cards: CardData[] }): AppState {
    const cards = keepEqual(state.cards, pushed, card => card.sessionId)
    if (cards === state.cards) return state
    const ids = new Set(cards.map(card => card.sessionId))
    const isShown = (card: CardData) => card.sessionId === state.focusedId && !card.removing
    const memos = Object.entries(state.viewMemos)
    const kept = memos.filter(([id]) => ids.has(id))
    return {
      ...state,
      cards,
      // One that comes back from the trash, or can't be removed after all, must not open by itself.
      focusedId: cards.some(isShown) ? state.focusedId : null,
      openedId: state.openedId !== null && ids.has(state.openedId) ? state.openedId : null,
      // Also when it is only filtered out: it would open by itself later.
      openFolder: state.openFolder && (visibleList({ ...state, cards }).openFolder?.key ?? null),
      viewMemos: kept.length === memos.length ? state.viewMemos : Object.fromEntries(kept),
    }
  },

  selectRepo(state: AppState, { repo }: { repo: string }): AppState {
    return { ...state, repo, openFolder: null, heldOrder: null }
  },

  openFolder(state: AppState, { key }: { key: string | null }): AppState {
    return state.openFolder === key ? state : { ...state, openFolder: key, heldOrder: null }
  },

  holdOrder(state: AppState, { order }: { order: string[] | null }): AppState {
    return state.heldOrder === order ? state : { ...state, heldOrder: order }
  },

  /** Opens or closes the new-session dialog, which lies over the list. */
  picking(state: AppState, { open }: { open: boolean }): AppState {
    return state.picking === open ? state : { ...state, picking: open }
  },
}
