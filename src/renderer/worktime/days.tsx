import { t } from '../../shared/i18n'
import {
  DAY_MIN,
  fmtClock,
  fmtDuration,
  minuteOfDay,
  type TimeRange,
  type WorktimeDay,
} from '../../shared/worktime'

const TICKS = [0, 6, 12, 18, 24]

/** Stands over the tracks of the days. */
export function HourScale() {
  return (
    <div className="worktime-hours figures" aria-hidden="true">
      {TICKS.map(hour => (
        <span key={hour} style={{ left: percent(hour / 24) }}>
          {hour}
        </span>
      ))}
    </div>
  )
}

export function DayRow({ day }: { day: WorktimeDay }) {
  const { date } = day
  const from = fmtClock(day.first, date)
  const to = fmtClock(day.last, date)
  const total = fmtDuration(day.total)
  // The row is read as one sentence, and its cells aren't read again.
  return (
    <li className="worktime-day figures" data-worktime-day={date}>
      <span className="spoken">{t.worktime.dayAria(date, from, to, total)}</span>
      <span aria-hidden="true">{date}</span>
      <span className="worktime-track" aria-hidden="true">
        {day.bars.map(bar => (
          <i key={bar.start} style={placeOf(bar, date)} />
        ))}
      </span>
      <span className="muted" aria-hidden="true">
        {t.worktime.range(from, to)}
      </span>
      <b aria-hidden="true">{total}</b>
    </li>
  )
}

function placeOf({ start, end }: TimeRange, date: string) {
  const minutes = [minuteOfDay(start, date), minuteOfDay(end, date)]
  // When summer time ends, an hour comes twice, and an end may read earlier than its start.
  const [from, to] = [Math.min(...minutes), Math.max(...minutes)]
  return { left: percent(from / DAY_MIN), width: percent((to - from) / DAY_MIN) }
}

const percent = (part: number) => `${part * 100}%`
