import {
  EMPTY_ROOM_MEMORY,
  type Room,
  type RoomMemory,
  rememberRoom,
  roomOf,
} from '../../shared/rooms/rooms'
import type { AppState } from './app-state'
import { shownCard } from './shown-card'

interface RoomsState {
  /** The new layout is on. Fixed as long as the page lives. */
  nextUi: boolean
  /** The room of the new layout that is on the screen. */
  room: Room
  roomMemory: RoomMemory
  /** The user's own order of the teams, by group; null until read, and none can be moved before. */
  teamOrder: string[] | null
  /** The dialog for a new team is open. */
  teaming: boolean
}

export const noRooms: RoomsState = {
  nextUi: false,
  room: 'sessions',
  roomMemory: EMPTY_ROOM_MEMORY,
  teamOrder: null,
  teaming: false,
}

export const roomChanges = {
  /** Shows the list of another room. */
  room(state: AppState, { room }: { room: Room }): AppState {
    return state.room === room ? state : { ...state, room, focusedId: null }
  },

  teamOrder(state: AppState, { order }: { order: string[] }): AppState {
    return { ...state, teamOrder: order }
  },

  teaming(state: AppState, { open }: { open: boolean }): AppState {
    return state.teaming === open ? state : { ...state, teaming: open }
  },
}

export function hasTeam({ cards }: AppState): boolean {
  return cards?.some(card => roomOf(card) === 'team') === true
}

/** Each room remembers what was last shown in it. Belongs to every change of the state. */
export function settleRoom(state: AppState): AppState {
  const shown = shownCard(state)?.sessionId ?? null
  const roomMemory = rememberRoom(state.roomMemory, state.room, shown)
  return roomMemory === state.roomMemory ? state : { ...state, roomMemory }
}
