import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** When sessions worked on an ordinary day: the hour, and how many hours long. */
const DAY = [
  ['sample/teahouse', 9.2, 2.4],
  ['sample/tea-labels', 10.5, 1.6],
  ['sample/teahouse', 13.5, 3.1],
]
/** Now and then a long task goes on over midnight. */
const NIGHT = ['sample/tea-labels', 22.4, 3.2]

/** The work hours of this month so far and of the last one, as an application that ran all the time. */
export function prepare({ state }) {
  const now = new Date()
  const rows = []
  const day = new Date(now.getFullYear(), now.getMonth() - 1, 1)
  for (; day < now; day.setDate(day.getDate() + 1)) {
    const date = day.getDate()
    // Sundays are free, and no two days are alike.
    const work =
      day.getDay() === 0 ? [] : date % 6 === 4 ? [...DAY, NIGHT] : DAY.slice(date % 3 === 2 ? 1 : 0)
    for (const [repo, from, hours] of work) {
      const minutes = from * 60 + ((date * 17) % 50)
      const start = new Date(day.getFullYear(), day.getMonth(), date, 0, minutes).getTime()
      const end = Math.min(start + (hours + (date % 5) / 4) * 3_600_000, now.getTime())
      const id = `${day.getMonth()}-${date}-${from}`
      if (end > start) rows.push({ id, sessionId: 'earlier', repo, start, end, source: 'live' })
    }
  }
  mkdirSync(state, { recursive: true })
  writeFileSync(join(state, 'worktime.jsonl'), rows.map(row => `${JSON.stringify(row)}\n`).join(''))
}
