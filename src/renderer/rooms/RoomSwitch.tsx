import './room-switch.css'
import { useMemo } from 'react'
import { t } from '../../shared/i18n'
import { ROOMS, roomHasYourTurn } from '../../shared/rooms/rooms'
import { useNavigation } from '../navigation/use-navigation'
import { useStore } from '../store/use-store'

/** Changes between the rooms, and tells from the other one that something waits there. */
export function RoomSwitch() {
  const room = useStore(state => state.room)
  const cards = useStore(state => state.cards)
  const { switchRoom } = useNavigation()
  const waiting = useMemo(() => ROOMS.filter(name => roomHasYourTurn(cards ?? [], name)), [cards])
  return (
    <fieldset className="tabs room-switch" aria-label={t.nextShell.rooms.switchLabel}>
      {ROOMS.map(name => (
        <button
          key={name}
          type="button"
          className="tab"
          data-room={name}
          aria-pressed={name === room}
          onClick={() => switchRoom(name)}
        >
          {t.nextShell.rooms[name]}
          {name !== room && waiting.includes(name) && (
            <i role="img" aria-label={t.nextShell.rooms.yourTurn} data-room-dot="" />
          )}
        </button>
      ))}
    </fieldset>
  )
}
