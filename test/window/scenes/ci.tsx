import { NextCiTail } from '../../../src/renderer/ci/NextCiTail'
import type { CiCheck, CiWatch } from '../../../src/shared/github/pull-requests'
import { makeCard } from '../cards'
import { ordinary } from '../conversation'
import type { Scenes } from '../scene'
import { sessionScene } from '../session-scene'

const answers = {
  historyPacked: () => new TextEncoder().encode(JSON.stringify(ordinary.slice(0, 20))),
}

const CHECKS: CiCheck[] = [
  { name: 'lint', state: 'success' },
  { name: 'test (node 22, Europe/Zurich)', state: 'pending' },
  { name: '結合テスト', state: 'pending' },
]

const WAITING: CiWatch = {
  pr: 131,
  verdict: 'pending',
  failed: [],
  since: Date.now() - 75_000,
  checks: CHECKS,
}

const RED: CiWatch = {
  pr: 131,
  verdict: 'red',
  failed: ['test (node 22, Europe/Zurich)', 'lint'],
}

export const scenes: Scenes = {
  waiting: sessionScene({ ci: WAITING }, answers),
  red: sessionScene({ ci: RED }, answers),
  /** What follows the last row in the new layout. */
  tails: {
    layout: 'next',
    draw: () => (
      <div style={{ padding: 48 }}>
        {[WAITING, { ...WAITING, pr: 132, checks: [], since: undefined }, RED].map(ci => (
          <NextCiTail key={ci.verdict + ci.pr} card={makeCard({ ci })} />
        ))}
      </div>
    ),
  },
}
