import { useEffect } from 'react'
import { matchBinding } from '../../shared/keymap'
import { ROOMS } from '../../shared/rooms/rooms'
import { isTaken } from '../keys/is-taken'
import type { Store } from '../store/store'
import { visibleList } from '../store/visible-list'
import { layerOf } from './layer'
import type { Navigation } from './navigation'

/** The keys that belong to no single screen. */
export function useWindowKeys(store: Store, navigation: Navigation): void {
  useEffect(() => {
    const { dispatch, getState } = store
    const onKey = (event: KeyboardEvent) => {
      if (isTaken(event)) return
      const binding = matchBinding(event, layerOf(getState()))
      if (binding?.owner !== 'window') return
      switch (binding.command) {
        case 'back':
          navigation.back()
          break
        case 'cheatsheet':
          dispatch({ type: 'cheatsheet', open: true })
          break
        case 'newSession':
          // In the old layout the dialog belongs to the list.
          if (!getState().nextUi) dispatch({ type: 'focus', id: null })
          dispatch({ type: 'picking', open: true })
          break
        case 'switchRoom': {
          const room = ROOMS[binding.keys.indexOf(event.key)]
          if (room) navigation.switchRoom(room)
          break
        }
        case 'openRow': {
          const row = visibleList(getState()).rows[binding.keys.indexOf(event.key)]
          if (row?.kind === 'card') navigation.open(row.card.sessionId)
          if (row?.kind === 'folder') dispatch({ type: 'openFolder', key: row.folder.key })
          break
        }
      }
    }
    window.addEventListener('keydown', onKey)
    return () => window.removeEventListener('keydown', onKey)
  }, [store, navigation])
}
