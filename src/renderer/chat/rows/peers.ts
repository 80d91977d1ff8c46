import { useCallback } from 'react'
import type { CardData } from '../../../shared/session/card'
import { sessionHeading } from '../../../shared/session/heading'
import { resolvePeer } from '../../../shared/team/peers'
import { useNavigation } from '../../navigation/use-navigation'
import type { AppState } from '../../store/app-state'
import { useGetState, useStore } from '../../store/use-store'

// Sessions name each other by the beginning of their id.

/** What the user calls that session; null when none is meant, or more than one could be. */
export function usePeerLabel(short: string): string | null {
  const card = useStore(state => peerOf(state, short))
  return card && (sessionHeading(card.title, card.firstRequest) || card.repo)
}

/** Stays the same function. */
export function useOpenPeer(): (short: string) => void {
  const getState = useGetState()
  const { open } = useNavigation()
  return useCallback(
    short => {
      const card = peerOf(getState(), short)
      if (card) open(card.sessionId)
    },
    [getState, open],
  )
}

function peerOf(state: AppState, short: string): CardData | null {
  const found = resolvePeer(
    (state.cards ?? []).map(card => ({ id: card.sessionId, card })),
    short,
  )
  return found.ok ? found.peer.card : null
}
