import type { Theme } from '../src/shared/shell/theme'
import { makeCard } from '../test/window/cards'
import { Gallery } from '../test/window/run/gallery'
import { picturesIn } from '../test/window/run/pictures'
import type { CountRow } from './count-row'

/** What calls for the person has called by then. */
const SETTLED_MS = 10_000

export const counts: CountRow[] = [
  { name: 'pictures drawn in a minute at rest, new layout', aim: 0, count: () => atRest('paper') },
  {
    name: 'pictures drawn in a minute at rest, old layout',
    aim: 0,
    count: () => atRest('vantrel'),
  },
]

/** 40 sessions of 5 repositories have rested for hours, and some of them wait for an answer. */
async function atRest(theme: Theme): Promise<number> {
  const gallery = await Gallery.open()
  const page = await gallery.show('root/app', { theme, motion: true })
  const cards = Array.from({ length: 40 }, (_, at) =>
    makeCard({
      sessionId: `s${at}`,
      repoPath: `/home/sample/code/acme/app${at % 5}`,
      title: `Session ${at}`,
      elapsedMin: 60 * (2 + at),
      ...(at % 8 === 0 && { state: 'waiting_permission', question: 'Which one?' }),
    }),
  )
  await page.evaluate(all => window.fake.push('onCards', all), cards)
  await page.waitForTimeout(SETTLED_MS)
  const pictures = await picturesIn(page, 60_000)
  await gallery.close()
  return pictures
}
