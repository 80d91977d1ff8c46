import { Fragment, type KeyboardEvent, useRef } from 'react'
import { type Carryout, STATIONS, type Station, toRails, toStations } from '../../../shared/changes'
import { t } from '../../../shared/i18n'
import { matchBinding } from '../../../shared/keymap'
import { isComposing } from '../../keys/is-composing'

interface TrackProps {
  carryout: Carryout
  /** What is shown under the track. */
  active: Station
  onSelect(station: Station): void
}

/** Where the session's work has stopped on its way out. Every count stays in sight. */
export function Track({ carryout, active, onSelect }: TrackProps) {
  const track = useRef<HTMLDivElement>(null)
  const rails = toRails(carryout)

  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposing(event.nativeEvent)) return
    if (matchBinding(event, 'focus')?.command !== 'moveStation') return
    event.preventDefault()
    const step = event.key === 'ArrowLeft' ? -1 : 1
    const next = STATIONS[STATIONS.indexOf(active) + step]
    if (!next) return
    onSelect(next)
    track.current?.querySelector<HTMLElement>(`[data-station="${next}"]`)?.focus()
  }

  return (
    <div
      ref={track}
      className="track"
      role="tablist"
      aria-label={t.changes.track}
      data-diff="track"
      onKeyDown={onKeyDown}
    >
      {toStations(carryout).map(({ station, count, label, waiting }, at) => (
        <Fragment key={station}>
          {at > 0 && <i className={rails[at - 1] ? 'done' : 'to-go'} />}
          <button
            type="button"
            role="tab"
            className={waiting ? 'station holds' : 'station'}
            aria-selected={station === active}
            data-diff="station"
            data-station={station}
            onClick={() => onSelect(station)}
          >
            <b>{count}</b>
            {label}
          </button>
        </Fragment>
      ))}
    </div>
  )
}
