import { ordinary } from '../conversation'
import type { Scenes } from '../scene'
import { sessionScene } from '../session-scene'

const answers = {
  historyPacked: () => new TextEncoder().encode(JSON.stringify(ordinary.slice(0, 20))),
}

export const scenes: Scenes = {
  waiting: sessionScene({ ci: { pr: 131, verdict: 'pending', failed: [] } }, answers),
  red: sessionScene(
    { ci: { pr: 131, verdict: 'red', failed: ['test (node 22, Europe/Zurich)', 'lint'] } },
    answers,
  ),
}
