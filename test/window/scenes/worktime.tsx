import { App } from '../../../src/renderer/App'
import type { WorktimeSpan } from '../../../src/shared/worktime'
import { sampleCards } from '../cards'
import type { Scenes } from '../scene'
import { usePresses } from '../use-presses'

const HOUR = 3_600_000

export const scenes: Scenes = {
  month: {
    answers: { listSessions: sampleCards, listWorktime: someMonths },
    draw: () => <Opened />,
  },
  none: { answers: { listSessions: sampleCards }, draw: () => <Opened /> },
}

function Opened() {
  usePresses('[data-worktime="open"]')
  return <App />
}

/** Most days of the month so far, and of the one before. */
function someMonths(): WorktimeSpan[] {
  const now = new Date()
  const spans: WorktimeSpan[] = []
  const add = (day: number, from: number, hours: number, repo: string) => {
    const start = +new Date(now.getFullYear(), now.getMonth(), day) + from * HOUR
    if (start > +now) return
    const end = Math.min(start + hours * HOUR, +now)
    spans.push({ id: `${day} ${from}`, sessionId: 's', repo, start, end, source: 'live' })
  }
  for (let day = -20; day <= 31; day++) {
    if (day % 7 === 3) continue
    add(day, 8.5 + (day % 3) / 2, 2.2, 'acme/shop')
    add(day, 13, 0.1 + (Math.abs(day) % 5), 'acme/mobile-app')
    if (day % 6 === 1) add(day, 21, 6, 'acme/shop')
    if (day % 9 === 1) add(day, 10, 1, 'notes')
  }
  return spans
}
